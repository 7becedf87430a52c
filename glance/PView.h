// PView: the picture in the middle of the small viewer. It pages through the other pictures of the folder.
//
// At first it knows only the picture that was opened; a worker lists the folder meanwhile, and again when files come
// and go. User-interface thread only.
#pragma once

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CFolderWatch.h"
#include "Common/Threads/CThreadStore.h"
#include "glance/GlancerSettings.h"
#include "Products/Mirell/View/CImageViewWnd.h"
#include "Products/Mirell/View/CReadAhead.h"

class PView : public CImageViewWnd {
    Q_OBJECT
public:
    PView(const GlancerSettings& settings, QWidget* parent);
    ~PView() override;

    // The image may be on its way already, from before there was a window.
    void Open(const QString& path, std::shared_ptr<orv::Image> image = {}, const orv::ViewPage& known = {});
    void Close(); // shows nothing

    [[nodiscard]] DirEntryRefCountPtr GetEntry() const { return m_entry; }
    [[nodiscard]] int GetIndex() const { return m_index; }
    [[nodiscard]] int GetCount() const { return m_listing.GetCount(); }
    [[nodiscard]] bool CanStep(int direction) const;

    void NavigateTo(int index);
    void Step(int direction); // waits for the folder when it isn't known yet
    void StepPage(int direction);
    void ZoomStep(int direction, std::optional<QPointF> fixed = {});
    void Reload();

    // Turns what is seen. The file follows when the person says so; ConfirmLeave asks, and answers false to stay.
    void Rotate(int degrees);
    [[nodiscard]] bool IsTurned() const { return m_turnedBy != 0; }
    [[nodiscard]] bool ConfirmLeave();
    void SaveAs(); // asks for name and format

    // To the trash with what belongs to it; the next picture takes its place. A worker does it.
    void DeleteCurrentFile();

    void ApplySettings();

Q_SIGNALS:
    void StatusChanged(); // another picture, place in the folder, fact or zoom

private:
    void Show(const DirEntryRefCountPtr& entry, CReadAhead::Picture ready);
    void ListFolder();
    void TakeListing(const CDirRefTable& listing);
    void OnPageChanged();
    void ReadAhead();
    void SaveTurn();

    const GlancerSettings& m_settings;
    CDataManager m_dataManager{{}}; // without a catalog
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
    orv::ThreadId m_lister = 0;

    CDirRefTable m_listing;
    DirEntryRefCountPtr m_entry; // that is shown; may have gone from the listing
    int m_index = 0;
    int m_direction = 1;     // in which the person goes
    bool m_isListed = false; // the folder is known
    int m_waitingSteps = 0;
    std::shared_ptr<orv::Image> m_image;
    int m_turnedBy = 0; // degrees clockwise, and not in the file
    CReadAhead m_readAhead{m_port};
    CFolderWatch m_watch;
};
