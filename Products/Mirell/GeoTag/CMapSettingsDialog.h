// CMapSettingsDialog: whom the map asks for streets, and for the names of places.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"

class QLineEdit;
struct MapServices;

class CMapSettingsDialog : public CMirellDialog {
    Q_OBJECT

public:
    explicit CMapSettingsDialog(QWidget* owner);

    void accept() override;

private:
    void Show(const MapServices& services);

    QLineEdit *m_tiles, *m_credit, *m_places;
};
