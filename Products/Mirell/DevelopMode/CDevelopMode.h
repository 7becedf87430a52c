// CDevelopMode: the sub-mode in which the View window develops its current picture.
//
// It has the session and the canvas, and opens the picture. Saving, and the panes with their commands, are features
// beside it. Between Develop and Edit the picture travels through its file: each asks to save as it is left.
#pragma once

#include "Common/Metadata/CKnownFile.h"
#include "Common/Utils/CRunDrives.h"
#include "Common/ZozuDez/Develop/CDevelopPreview.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

class CMetadataList;
class CMirellStatusBarAnimation;

class CDevelopMode final
    : public CViewerFeature
    , public IViewerSubMode {
    Q_OBJECT
public:
    static constexpr AppMode SubModes[] = {AppMode::Develop};

    // What saving has to know of the file.
    struct Source {
        QByteArray profile = {};                            // of a picture that is no RAW file
        std::shared_ptr<const CMetadataList> metadata = {}; // for the case that the file goes
        std::shared_ptr<const CKnownFile> file = {};        // as it was read or saved last
        QString settings = {};                              // that are stored with it, as far as we know
        QStringList snapshots = {};
        CRunDrives drives = {}; // see FoldersFor
    };

    explicit CDevelopMode(IViewerHost& host);
    ~CDevelopMode() override;

    [[nodiscard]] orv::CDevelopSession& Session() { return m_session; }
    [[nodiscard]] orv::CDevelopPreview& Preview() const { return *m_pPreview; }
    [[nodiscard]] orv::CViewTabManager& Views() const { return *m_pCanvas; }
    [[nodiscard]] Source& GetSource() { return m_source; }
    [[nodiscard]] DirEntryRefCountPtr GetFile() const;
    [[nodiscard]] QByteArray GetColourProfile() const; // of the developed picture

    // What is asked for while the picture is still being read is done as soon as it is open.
    [[nodiscard]] bool IsOpenSoon() const { return m_isOpening || m_session.IsOpen(); }
    void WhenOpen(std::function<void()> then);

    // Empty for pictures without layers
    [[nodiscard]] static QString ExplainRefusal(const DirEntryRefCountPtr& entry);

    bool CanOpen(const DirEntryRefCountPtr& entry) const override;
    void Enter(AppMode from, const orv::CDIBPtr& shown) override;
    void Load(const DirEntryRefCountPtr& entry) override;
    void Leave() override;
    void ConfirmLeave(LeaveReason reason, std::function<void(bool)> answer) override;
    void WhenIdle(std::function<void()> then) override;
    void FileChanged(FileChange) override { ShowStatus(); }
    bool TakeKey(const QKeyEvent& event) override;
    void ShowContextMenu(QPoint globalPosition) override;
    void ShowStripMenu(QPoint globalPosition) override;
    bool SelectsSeveral() const override { return true; }
    void ShowStatus() override { Q_EMIT StatusWanted(); }
    orv::CDIBPtr GetPixels() const override { return {}; } // the next sub-mode shows the file, not what was discarded
    QWidget* Canvas() override;

Q_SIGNALS:
    void StatusWanted();

private:
    void TakeFileCommands();
    void StopLoading();
    void Refuse(const QString& why);

    orv::CDevelopSession m_session;
    Source m_source;
    orv::CViewTabManager* const m_pCanvas;
    std::unique_ptr<orv::CDevelopPreview> m_pPreview;
    CMirellStatusBarAnimation* const m_loading;
    orv::CDIBPtr m_shownBefore;
    bool m_isOpening = false;
    std::vector<std::function<void()>> m_whenOpen;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
