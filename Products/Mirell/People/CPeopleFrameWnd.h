// CPeopleFrameWnd: the People window: the people with a name, the faces of one of them, or the faces without a name.
//
// Beside them stand the folders that limit all lists, the faces that are suggested for the person who is open, and
// those of the chosen groups. Commands go to the list that has the keyboard.
#pragma once

#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/People/CFaceListSource.h"
#include "Products/Mirell/People/CFacePictures.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/Modes.h"

#include <QBasicTimer>

class CFaceListCtrl;
class CMirellMultiToggleButton;
class CPeopleFolderTreeDlg;
class CPeopleModePersonHeader;
class QComboBox;
class QStackedWidget;

enum class PeopleViewKind { Named, Unnamed, PersonFaces };

class CPeopleFrameWnd
    : public CModeFrameWnd
    , public IBrowser
    , public IModeFrame {
    Q_OBJECT

public:
    CPeopleFrameWnd(const std::shared_ptr<CAssociatedModes>& group, orv::COptions* options);
    ~CPeopleFrameWnd() override;

    void ShowNamedView();
    void ShowUnnamedView();
    void OpenPerson(PersonID personID);
    void SelectFacesOf(const DirEntryRefCountPtr& picture); // as soon as the list has them

    // IModeFrame
    AppMode GetFrameMode() const override { return AppMode::People; }
    void TakeOver(const ModeHandOver& handOver) override;

    // IBrowser
    CModeFrameWnd* GetFrameWnd() override { return this; }
    orv::COptions* GetOptions() override { return CModeFrameWnd::GetOptions(); }
    CDataManager* GetDataManager() override;
    orv::RegKey GetSectionKey() const override;
    void OnDirEntriesDeleted(const CDirRefTable& entries) override;
    void OnDirEntriesReplaced(const CDirRefTable& entries) override;
    void OnOptionsUpdated(uint64_t changes, bool rescan) override;

protected:
    void CreateFrame() override;
    void closeEvent(QCloseEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    struct ListPlace; // one of the five lists, with what it shows

    // CPeopleFrameWnd.cpp: what it is made of
    void CreateLists();
    void CreateTopBar();
    void CreateViews();
    void CreatePanes();
    QWidget* MakeSuggestionsPane();
    void Follow(ListPlace& place);

    // PeopleViews.cpp: what it shows
    void ShowView(PeopleViewKind kind);
    void NoteClosedPanes();                 // of the view that is shown
    enum class Content { Other, AsBefore }; // as before, selection and place stay
    void LoadView(Content content = Content::Other);
    void NameSuggestions();
    void ShowChosenGroups();
    void SelectWantedFaces();
    void ShowNotices(ListPlace& place, bool succeeded);
    void UpdateStatus();

    // PeopleCommands.cpp
    void TakeModeCommands();
    void TakeViewCommands();
    void TakeFaceCommands();
    void OnNameTyped(ListPlace& place, const FaceListItem& item, const QString& name, bool isConfirmed);

    void NameSelection();
    void RemoveSelection();
    void AnswerAll(bool areRight);
    void TakeAway(ListPlace& place, const FaceListItems& items);
    void ReloadAll();
    [[nodiscard]] ListPlace& ActivePlace() const; // whose list has the keyboard, else the one in the middle
    [[nodiscard]] ListPlace& ShownPlace() const;
    void OpenPictures(AppMode mode);

    std::unique_ptr<CPeopleModeDocument> m_document;
    std::unique_ptr<CFacePictures> m_pictures;
    std::unique_ptr<ListPlace> m_named, m_person, m_unnamed, m_suggested, m_similar;
    PeopleViewKind m_kind = PeopleViewKind::Named;
    PersonID m_personID{};     // who is open
    int64_t m_wantedAsset = 0; // whose faces are selected when they come

    QBasicTimer m_regrouping;  // while groups are seen
    int m_secondsOfSearch = 0; // since they were made

    QStackedWidget* m_views = nullptr;
    CPeopleModePersonHeader* m_header = nullptr;
    CMirellMultiToggleButton* m_viewToggle = nullptr;
    CMirellMultiToggleButton* m_thumbnailToggle = nullptr;
    QComboBox* m_unnamedView = nullptr;
    QAction *m_unnamedViewAction = nullptr, *m_thumbnailAction = nullptr; // show them in their bar
    CPeopleFolderTreeDlg* m_folders = nullptr;
    QByteArray m_usualLayout;
    struct PaneOfView {
        bool isWanted = false; // by the view that is shown
        bool isClosed = false; // people have closed it there
    };
    std::map<int, PaneOfView> m_panesOfViews;
};
