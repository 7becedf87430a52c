// CBurnWizard: burns the basket: where to, how, and what came of it. People go on working beside it.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"
#include "Common/Threads/CThreadStore.h"
#include "Products/Mirell/Burn/Burning/BurnRun.h"
#include "Products/Mirell/Burn/Burning/CBurnHelper.h"

class CBurnBasket;
class CFormPage;
class CWorkPage;
class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;

namespace orv {
class COptions;
}

class CBurnWizard : public CMirellWizard {
    Q_OBJECT

public:
    CBurnWizard(QWidget* owner, CDataManager& data, orv::COptions& options, CBurnBasket& basket);
    ~CBurnWizard() override;

    [[nodiscard]] bool IsBurning() const;

private:
    void AddWelcomePage();
    void AddTargetPage();
    void AddWorkPage();
    void AddResultPage();

    void LookForDrives();
    void ShowTarget();
    void BrowseForImage();
    [[nodiscard]] bool CheckTarget();
    // On the worker: asks where it must. False: the person thought better of it.
    [[nodiscard]] bool CheckPlan(const BurnPlan& plan, const orv::UiPort& port);
    [[nodiscard]] bool CheckMedium(const BurnPlan& plan, const orv::UiPort& port);
    [[nodiscard]] bool AskInWindow(const orv::UiPort& port, const QString& question, const QString& action);

    CDataManager& m_data;
    orv::COptions& m_options;
    const BurnFolder m_content; // as it is now: the basket may change while it is burned
    const DiscSize m_discSize;
    std::vector<BurnDrive> m_drives;
    BurnTarget m_target;
    Companions m_companions = Companions::ComeAlong;
    BurnReport m_report;
    QStringList m_madeFolders; // for the image

    QComboBox *m_where = nullptr, *m_speed = nullptr;
    QLineEdit *m_image = nullptr, *m_label = nullptr;
    QWidget* m_imageRow = nullptr;
    QCheckBox *m_withCatalog = nullptr, *m_withCompanions = nullptr, *m_leavesOpen = nullptr, *m_verifies = nullptr;
    CWorkPage* m_work = nullptr;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
