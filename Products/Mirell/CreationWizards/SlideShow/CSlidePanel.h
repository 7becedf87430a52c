// CSlidePanel: what people choose for each slide, beside the list of pictures: how it gives way to the next one, how
// long it is shown, its caption and its sound.
#pragma once

#include "Products/Mirell/CreationWizards/Frame/CTorvelFileList.h"
#include "Products/Mirell/CreationWizards/SlideShow/ShowProject.h"
#include "Products/Mirell/SlideShow/Engine/CD3DSlideShow.h"

#include <map>

class CFormPage;
class CSoundChoice;
class QComboBox;
class QLineEdit;
class CMirellIntegerEdit;

class CSlidePanel : public QWidget {
    Q_OBJECT

public:
    explicit CSlidePanel(const CTorvelFileList& pictures);
    ~CSlidePanel() override;

    void SetKind(ShowKind kind); // movies have other transitions, and neither captions nor sounds
    void SetSlides(const std::vector<CGaldenoFile>& slides);
    [[nodiscard]] std::vector<CGaldenoFile> GetSlides() const; // of all pictures, in their order

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    [[nodiscard]] CDirRefTable GetMeant() const; // the selected pictures; without any all of them
    [[nodiscard]] CGaldenoFile GetSlide(const DirEntryRefCountPtr& entry) const;
    void Change(const std::function<void(CGaldenoFile&)>& change);
    void ShowSelection();
    void ShowPreview();

    const CTorvelFileList& m_pictures;
    std::map<QString, CGaldenoFile> m_chosen; // by path
    ShowKind m_kind = ShowKind::Program;

    CD3DSlideShow* m_preview;
    CDirRefTable m_previewed;
    QComboBox* m_transition;
    CMirellIntegerEdit *m_transitionSeconds, *m_slideSeconds;
    QWidget* m_words; // caption and sound
    QLineEdit* m_caption;
    CSoundChoice* m_sound;
};
