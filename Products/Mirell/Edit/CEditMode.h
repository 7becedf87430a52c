// CEditMode: the sub-mode in which the View window edits its current picture.
//
// It opens the picture in CEditHost's session, and puts the editor's canvas, bars and panel into the window. Saving,
// the commands and the other panes are features beside it.
#pragma once

#include "Products/Mirell/SubModes/CViewerFeature.h"

class CEditHost;
class CMirellStatusBarAnimation;

namespace orv {
class CEditModePage;
enum class EditToolId;
} // namespace orv

class CEditMode final
    : public CViewerFeature
    , public IViewerSubMode {
    Q_OBJECT
public:
    static constexpr AppMode SubModes[] = {AppMode::Edit};

    explicit CEditMode(IViewerHost& host);
    ~CEditMode() override;

    [[nodiscard]] orv::CEditModePage& Page() const { return *m_pPage; }
    void AddListingAsLayers() { m_wantsLayers = true; } // to the picture that is being opened

    [[nodiscard]] static bool CanEdit(const DirEntryRefCountPtr& entry);
    bool CanOpen(const DirEntryRefCountPtr& entry) const override { return CanEdit(entry); }
    void Enter(AppMode from, const orv::CDIBPtr& shown) override;
    void Load(const DirEntryRefCountPtr& entry) override;
    void Leave() override;
    void ConfirmLeave(LeaveReason reason, std::function<void(bool)> answer) override;
    void WhenIdle(std::function<void()> then) override;
    void FileChanged(FileChange change) override;
    bool TakeKey(const QKeyEvent& event) override;
    void ShowContextMenu(QPoint globalPosition) override;
    void ShowStatus() override { Q_EMIT StatusWanted(); }
    orv::CDIBPtr GetPixels() const override { return {}; } // the next sub-mode shows the file, not what was discarded
    QWidget* Canvas() override;

Q_SIGNALS:
    void StatusWanted();

protected:
    bool eventFilter(QObject* object, QEvent* event) override; // what is dropped on the canvas

private:
    void PlaceThePage();
    void TakeFileCommands();
    void TakeToolsAndFilters();
    void ChooseTool(orv::EditToolId id); // also before the picture is open
    void ShowStandIn(const IDirEntry& entry);
    void StopLoading();
    void Refuse(const QString& why); // the picture can't be opened

    CEditHost& m_edit;
    const std::unique_ptr<orv::CEditModePage> m_pPage;
    CMirellStatusBarAnimation* const m_loading;
    QMetaObject::Connection m_refusal; // waits until nobody types
    orv::CDIBPtr m_shownBefore;
    bool m_wantsLayers = false;
    std::optional<orv::EditToolId> m_toolWhenOpen; // only while a picture is being opened
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
