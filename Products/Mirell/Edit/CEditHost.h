// CEditHost: the edit session of a View window, and what that session asks of the window.
//
//     orv::CEditMgr& session = host.Get<CEditHost>().Session();
//
// A feature that asks for it in its constructor goes before it. Widgets that use the session must too: whoever gives
// one to the window deletes it, or the content of its pane, in his destructor.
#pragma once

#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"
#include "Products/Mirell/Edit/EditSource.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

class CMirellStatusBarAnimation;

namespace orv {
struct NewLayerImage;
}

class CEditHost final
    : public CViewerFeature
    , public orv::IHostAppCB {
    Q_OBJECT
public:
    static constexpr AppMode SubModes[] = {AppMode::Edit};

    explicit CEditHost(IViewerHost& host);
    ~CEditHost() override;

    [[nodiscard]] orv::CEditMgr& Session() { return m_session; }
    [[nodiscard]] bool HasDocument() const; // not while one is being opened
    [[nodiscard]] bool IsIdle() const;      // there is one, no filter is open and no long work runs

    // The file of the document: the listing's current one, or what that links to.
    [[nodiscard]] DirEntryRefCountPtr GetFile() const { return FollowLink(Listing().GetCurrent()); }
    [[nodiscard]] EditSource& Source() { return m_source; }

    // Asked before the question about unsaved changes, by whoever would lose something else. False: the person stays.
    std::function<bool(LeaveReason)> mayLeave;

    void Open(LoadedPicture picture);
    void Close();

    // Those that are no pictures are named afterwards.
    void AddFilesAsLayers(const QStringList& paths, int index = -1); // a step each; the first lies lowest
    void OpenFilesAsLayers(const QStringList& paths);                // below what is open; the history begins there

    void BeginProgress(const QString& text, std::function<void()> cancel) override;
    void StepProgress(int done, int total) override;
    void EndProgress() override;

    void ShowScreenMessage(const QString& text, int seconds) override;
    void ShowError(const QString& text) override;
    bool ConfirmRasterizeText() override;
    bool AskKeepLayerEffects() override;

    [[nodiscard]] bool CanGoForward() const override { return Listing().FindNeighbour(1) >= 0; }
    [[nodiscard]] bool CanGoBack() const override { return Listing().FindNeighbour(-1) >= 0; }
    void ShowNextImage() override { m_host.Step(1); }
    void ShowPreviousImage() override { m_host.Step(-1); }
    void GoToImage(int index) override { Listing().GoTo(index); }
    void DeleteCurrentImage() override;
    bool LeaveSubMode() override;

    bool SaveEditedImage() override;
    void AddImageFileAsLayer(const QString& path, int index) override;
    [[nodiscard]] QString GetFileExtension() const override;
    [[nodiscard]] QByteArray GetColorProfile() const override { return m_source.profile; }
    [[nodiscard]] QString FormatMetadataText(const QString& text) const override;
    [[nodiscard]] QString PickMetadataFields() override;

Q_SIGNALS:
    void DocumentReplaced(); // by another one, or by none

private:
    using Pictures = std::vector<orv::NewLayerImage>;
    void LoadFiles(const QStringList& paths, std::function<void(Pictures)> use);
    void InsertLayers(const Pictures& pictures, int index);

    CMirellStatusBarAnimation* const m_progress;
    QString m_progressText;
    std::function<void()> m_cancel;

    EditSource m_source;
    QStringList m_pastedFiles; // they come one by one, and are opened together
    orv::UiPort m_port{this};
    orv::CEditMgr m_session; // last: it calls back as it goes
};
