// CImageComparator: the window that compares pictures, and finds the ones to keep.
//
// It takes the place of the window that opened it, and gives it back. Meanwhile it hears the same news, as one of the
// group's windows. ComparatorCommands.cpp has what people can do, ComparatorItems.cpp which pictures it has and what is
// told about them.
#pragma once

#include "Common/Catalog/Folders/CFolderWatch.h"
#include "Products/Mirell/Background/CBackgroundEngine.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Compare/ComparedTexts.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QPointer>

#include <array>
#include <unordered_map>

class CAddFileView;
class CImageBar;
class CPropertiesPanel;
class QLabel;

class CImageComparator
    : public CModeFrameWnd
    , public IBrowser {
    Q_OBJECT

public:
    static void Open(IBrowser& opener, const CDirRefTable& items);
    ~CImageComparator() override;

    bool OnCmdMsg(int id, CmdUI* ui) override;

    // IBrowser
    CModeFrameWnd* GetFrameWnd() override { return this; }
    orv::COptions* GetOptions() override { return CModeFrameWnd::GetOptions(); }
    CDataManager* GetDataManager() override { return m_opener.GetDataManager(); }
    IFileList* GetFileListController() override;
    orv::RegKey GetSectionKey() const override;
    CDirRefTable GetEntries(EntrySource source, Which which) const override;
    int GetSelectedCount(EntrySource source) const override;
    DirEntryRefCountPtr GetFocusedEntry(EntrySource source) const override;
    void OnDirEntriesDeleted(const CDirRefTable& entries) override;
    void OnDirEntriesChanged(const CDirRefTable& entries) override;
    void OnDirEntriesReplaced(const CDirRefTable& entries) override;
    void OnDirEntryRenamed(const DirEntryRefCountPtr& entry) override;
    void OnOptionsUpdated(uint64_t changes, bool rescan) override;
    void NotifyCategoriesRefresh() override { Notify(orv::Notification::CategoriesRefresh); }

protected:
    void CreateFrame() override;
    void closeEvent(QCloseEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    CImageComparator(IBrowser& opener, const CDirRefTable& items);
    void CreatePanes();
    void CreateBars();
    void RestorePlacement();
    void KeepPlacement();

    void TakeWindowCommands();
    void TakeViewCommands();
    void TakeItemCommands();
    void SetPaneCount(int count);
    void AskForZoom();
    void ChooseTexts();
    void ShowMenu(const char* list, QPoint globalPosition);
    void SaveActivePictureAs();
    void StoreToneCurve();
    void AddPictures();
    void Accept();
    void UpdateTitle();

    // The pictures that a command means: those that are selected below, mostly the one of the pane that is used.
    [[nodiscard]] CDirRefTable GetTargets() const;
    void RemoveFromComparison(const CDirRefTable& items);
    void OnItemsChanged();
    void OnFolderChanged(const FolderChanges& changes);
    void ReadTexts(const CDirRefTable& items);
    void ShowTexts();

    struct ItemTexts {
        ComparedTexts caption, thumbnail, report;
    };

    IBrowser& m_opener;
    const std::weak_ptr<CAssociatedModes> m_openerGroup;
    QPointer<QWidget> m_openerFocus; // which a hidden window may forget
    const CDirRefTable m_opened;     // what it begins with
    const CBackgroundEngine::CHold m_backgroundRests;
    std::unique_ptr<CAddFileView> m_strip;
    CImageBar* m_images = nullptr;
    CPropertiesPanel* m_panel = nullptr;
    QLabel* m_keptCount = nullptr;
    QString m_saveFolder;                    // of the last picture that was saved from here
    std::array<CompareFieldSet, 3> m_fields; // by CompareFieldSet::Place
    std::unordered_map<DirEntryRefCountPtr, ItemTexts> m_texts;
    CDirRefTable m_untold; // whose texts are being read
    int m_textRound = 0;
    orv::CThreadStore m_textThreads;
    CFolderWatch m_watch; // other programs may change them, too
};
