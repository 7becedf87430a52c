// CSetCaptionDlg: asks for the caption of one picture, or of one after the other.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"

#include <functional>

class QLabel;
class QLineEdit;

class CSetCaptionDlg : public CMirellDialog {
    Q_OBJECT
public:
    // With more than one selected picture it offers to give all of them this caption.
    CSetCaptionDlg(QWidget* owner, const QString& name, const QString& caption, int selected = 1);

    [[nodiscard]] QString GetCaption() const;
    [[nodiscard]] bool HasCaption() const; // false: Enter came before the present one, which stays then
    [[nodiscard]] bool AppliesToAll() const;

    // `goOn` is called for each caption and answers whether it has shown the next picture. The window stays open for
    // that one: letters that are typed between two windows would be lost.
    void SetGoOn(std::function<bool()> goOn) { m_goOn = std::move(goOn); }
    void ShowNext(const QString& name);
    void OfferPresent(const QString& caption); // which is read meanwhile; what is typed already counts more

private:
    void accept() override;
    void SetName(const QString& name);

    QLabel* m_file;
    QLineEdit* m_caption;
    QCheckBox* m_all = nullptr;
    bool m_isRead = true;
    std::function<bool()> m_goOn;
};
