// CGaldenoWizard: makes a slide show that runs by itself: as a program, a screen saver or a Flash movie. What was
// chosen can be kept in a project and gone on with later.
#pragma once

#include "Products/Mirell/CreationWizards/Frame/CCreationWizard.h"
#include "Products/Mirell/CreationWizards/SlideShow/BuildShow.h"

class CFormPage;
class CMusicList;
class CPlaceField;
class CShowResult;
class CSlidePanel;
class CSlideShowTextPage;
class QButtonGroup;
class QComboBox;
class QLabel;
class CMirellIntegerEdit;

class CGaldenoWizard : public CCreationWizard {
    Q_OBJECT

public:
    explicit CGaldenoWizard(IBrowser& browser);
    ~CGaldenoWizard() override;

private:
    using Exchange = std::function<void(CGaldenoOptions&)>;

    void AddKindPage();
    void AddPlayingPage();
    void AddTextsPage();
    void AddMoviePage();
    void AddOutputPage(ShowKind kind);
    void AddBuildPages();

    // A control that shows a field and puts it back. Switches are 0 or 1.
    void Bind(QComboBox* box, int CGaldenoOptions::*field);
    void Bind(CMirellIntegerEdit* box, int CGaldenoOptions::*field);
    void Bind(QCheckBox* box, int CGaldenoOptions::*field);
    void ShowOptions();
    void TakeOptions();

    [[nodiscard]] ShowKind GetKind() const;
    [[nodiscard]] bool LeaveKindPage();
    [[nodiscard]] bool LeavePicturesPage();
    void OpenProject(const QString& path);
    void TakeProject(const QString& path, const LoadedProject& loaded);
    [[nodiscard]] bool LeaveOutputPage(CPlaceField& output, CPlaceField* project);
    void UpdateSize();
    [[nodiscard]] ShowProject GetProject();
    [[nodiscard]] CResultPage::Result Build(CWorkPage::Host& host);

    CGaldenoOptions m_options;
    std::vector<Exchange> m_show, m_take; // between the options and the pages
    ShowOrder m_order;                    // what is built, settled when the last page is left
    QString m_projectPath;                // where the project is kept
    QString m_openedPath;                 // of the one whose pictures are in the list
    bool m_lacksFiles = false;            // that project has more than was found
    bool m_replacesProject = false;       // another one, or more than there is now: the old one is kept

    QButtonGroup* m_kind = nullptr;
    QCheckBox* m_opens = nullptr;
    QComboBox* m_recent = nullptr;
    CTorvelFileList* m_pictures = nullptr;
    CSlidePanel* m_slides = nullptr;
    std::array<QLabel*, 3> m_sizes{}; // of the file, by its kind
    CShowResult* m_result = nullptr;
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_runner; // last: the work ends first
};
