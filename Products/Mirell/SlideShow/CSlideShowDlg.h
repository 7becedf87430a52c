// CSlideShowDlg: how a slide show looks and which files it takes, with a small show of these very files.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/SlideShow/CSlideShowOptions.h"
#include "Products/Mirell/SlideShow/StartSlideShow.h"

class CSlideTextField;
class QCheckBox;
class QComboBox;
class QLineEdit;
class QListWidget;
class QPushButton;
class QSpinBox;

namespace orv {
class COptions;
}

[[nodiscard]] SlideShowSettings LoadSlideShowSettings(orv::COptions& options);

struct SlideChoice {
    int choice;
    bool isSettled; // the show starts without a question
};
[[nodiscard]] SlideChoice SlideChoiceOf(orv::COptions& options, SlideSelectionKind kind);

class CSlideShowDlg : public CMirellDialog {
    Q_OBJECT
public:
    CSlideShowDlg(QWidget* owner, orv::COptions& options, const SlideSelection& selection);

    void accept() override;

private:
    void AddChoices(CFormPage& page);
    QWidget* MakeTransitions();
    QWidget* MakeMusic();
    void ChooseColour();
    void CheckAll(Qt::CheckState state);
    [[nodiscard]] SlideShowSettings GetSettings() const;
    void ShowPreview();

    orv::COptions& m_options;
    SlideSelection m_selection;
    SlideSelectionKind m_kind;
    QColor m_background;

    QComboBox* m_choice = nullptr;
    QCheckBox* m_isSettled = nullptr;
    QSpinBox* m_delay;
    QComboBox *m_style, *m_order;
    QPushButton* m_colour;
    QLineEdit* m_music;
    CSlideTextField *m_header, *m_footer;
    QCheckBox *m_enlarges, *m_repeat, *m_autoHide;
    QListWidget* m_transitions;
    CD3DSlideShow* m_preview;
};
