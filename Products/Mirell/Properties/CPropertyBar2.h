// CPropertyBar2: the properties pane: shows and changes what is known about the selected pictures.
//
// Values are read on a worker; what was typed is written on another one, into the pictures that were selected at its
// first key, when the selection changes or the pane goes, with Enter, and with Page Up and Page Down, which go on to
// the next picture. Only Esc drops it.
#pragma once

#include "Common/Utils/Observable.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CommandTarget.h"
#include "Products/Mirell/Properties/CMetadataWriter.h"
#include "Products/Mirell/Properties/CPropsDataRequestManager.h"
#include "Products/Mirell/Shell/Commands.h"

#include <QBasicTimer>

class CPropertyDialog;
class CPropsHeader;
class CPropsMainDlg;
class CPropsOrganizeDlg;
class IBrowser;
class QLabel;
class QMenu;
class QStackedWidget;
class QTabBar;
class QToolButton;
class CWaitingKeys;

class CPropertyBar2
    : public CMirellDockingControlBar
    , public CommandTarget
    , public orv::Observer {
    Q_OBJECT
public:
    static constexpr int Id = Cmd::PropertiesPane;
    enum Tab { NothingSelected = 1, File = 4, Metadata = 64, Organize = 128 }; // stored in settings

    explicit CPropertyBar2(IBrowser& browser);
    // Only for what is assigned with ticks: the keywords, in a pane of their own.
    CPropertyBar2(IBrowser& browser, int id, std::vector<METADATA_TAG> assigned);
    ~CPropertyBar2() override;

    void ActivateTab(Tab tab);         // brings the pane and this page forward
    void FocusField(METADATA_TAG tag); // brings the pane and the metadata page forward
    void Refresh();                    // reads the values again, unless something is being typed
    // The window shows this one as soon as it may, so what is typed is meant for it. Empty: it does, or stays.
    void Expect(const DirEntryRefCountPtr& next);

    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;

private:
    struct Page {
        int tab;
        int title;
        CPropertyDialog* widget;
    };

    void OnFirstShow() override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

    void TakeCommands();
    void CopyMetadata(const DirEntryRefCountPtr& entry);
    void PasteMetadata();
    enum class Rest { Dropped, NextStart }; // what Cancel leaves
    bool ShowWriting(Rest rest);            // true: failures were told, after which more may be written
    void StepTab(int by);

    QWidget* MakeFoot();
    void AddOtherPages();
    void AddPage(int tab, int title, CPropertyDialog* page);
    void ApplyOptions();
    void ShowView(const QString& name);
    void ManageViews();
    QToolButton* MakeMenuButton(const QString& icon, const QString& tip, const std::function<void(QMenu&)>& fill);
    void FillPresetMenu(QMenu& menu);
    void FillInPreset(const QString& name);
    void FollowUp(const std::vector<FieldEdit>& edits);
    void OnSelectionChanged();
    void ShowTabs();
    void TellWhatIsListed();
    void SwitchTab(int index);
    void RequestValues();
    void ShowValues(const MergedValueMap& values);

    void OnTyping();     // before each key and click
    void FinishTyping(); // the keys that wait, without the values of their pictures
    void WaitForRows();
    void RequestAnew();
    void ShowLoading(const CDirRefTable& entries);
    void OnRowsReady();
    [[nodiscard]] CDirRefTable GetChosen() const; // also when the pane hasn't followed yet
    void SetModified(bool modified);
    void Apply();
    void ApplyAndGoOn(); // to the next picture, if the person wants that
    void Write(CMetadataWriter::Job job);
    void SaveWithoutDisplay();
    void Revert();
    void StepSelection(int by);
    void ShowProgress(int done, int total);
    void OnFailed(const CMetadataWriter::Failures& failures);
    void ReloadKeywords();

    IBrowser& m_browser;
    const std::vector<METADATA_TAG> m_assigned; // empty: all that is known
    CDirRefTable m_expected;
    CDirRefTable m_selection;
    CDirRefTable m_shown;    // whose rows these are: what was typed there is theirs
    CDirRefTable m_typedFor; // the last key, or the first that waits
    CWaitingKeys* m_keys = nullptr;
    enum class Rows {
        Old,     // of other pictures, or from before a change that wasn't typed there: keys wait
        Loading, // without values: texts can be typed, all else waits
        Ready
    } m_rows
        = Rows::Old;
    std::vector<Page> m_pages;
    Page* m_current = nullptr; // null: nothing is selected
    int m_preferredTab = Metadata;
    bool m_isModified = false;
    QString m_presetToFillIn;      // once the rows stand
    CDirRefTable m_presetFor;      // these pictures alone
    bool m_hasNewKeywords = false; // among what is being written

    CPropsHeader* m_header = nullptr;
    CPropsMainDlg* m_metadata = nullptr; // null where only something is assigned
    CPropsOrganizeDlg* m_organize = nullptr;
    QStackedWidget* m_stack = nullptr;
    QWidget* m_nothing = nullptr;
    QLabel* m_listed = nullptr; // in the one before
    QTabBar* m_tabs = nullptr;
    QWidget* m_edited = nullptr; // the buttons for what was typed
    QWidget* m_writing = nullptr;
    QLabel* m_progress = nullptr;
    QBasicTimer m_loadingTimer, m_selectionTimer;

    orv::UiPort m_port{this};
    std::unique_ptr<CMetadataWriter> m_writer;
    std::unique_ptr<CPropsDataRequestManager> m_manager, m_copier;
    orv::CThreadStore m_threads;
};
