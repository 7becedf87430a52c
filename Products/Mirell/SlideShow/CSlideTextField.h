// CSlideTextField: people write a line over the slides, put metadata fields into it and choose how it looks.
#pragma once

#include "Products/Mirell/SlideShow/SlideText.h"

#include <QWidget>

class QLineEdit;
class QMenu;

class CSlideTextField : public QWidget {
    Q_OBJECT
public:
    CSlideTextField(const QString& name, SlideText text);

    [[nodiscard]] SlideText GetText() const;

Q_SIGNALS:
    void Changed();

private:
    void FillLook(QMenu& menu);
    void InsertFields();
    void ChooseFont();
    void ChooseColour(QColor& colour, const QString& title);

    SlideText m_text;
    QLineEdit* m_edit;
};
