// CSelectionCommands: selections that are saved, kept in the basket or made of a channel, and how they are shown.
#pragma once

#include "Common/Base/Result.h"
#include "Common/ZozuDez/Session/CPreviewWorker.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

#include <QPointer>

class CEditHost;
class CMirellDockingControlBar;

namespace orv {
class CEditDIBView;
class CEditMgr;
class CSelectionBasket;
enum class MaskOverlayKind;
} // namespace orv

class CSelectionCommands final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::Edit};
    explicit CSelectionCommands(IViewerHost& host);
    ~CSelectionCommands() override;

    void OnOptionsUpdated(uint64_t /*changes*/) override { ApplyOverlayOptions(); }

private:
    [[nodiscard]] Update When(std::function<bool()> holds) const;
    orv::CSelectionBasket& ShowBasket();
    // On the session's worker; `then` when it went well, else the person is told.
    void Run(const QString& text, std::function<orv::Result<>(orv::CPreviewWorker::Job&)> work,
        std::function<void()> then = {});
    void WithSavedNames(std::function<void(const QStringList&)> use);

    void Save(const QStringList& taken);
    void Load(const QStringList& names);
    void Manage(const QStringList& names);
    void SelectByChannel();
    void ChooseOverlay(orv::MaskOverlayKind kind);
    void ApplyOverlayOptions();

    CEditHost& m_edit;
    orv::CEditMgr& m_session;
    orv::CEditDIBView& m_view;
    QPointer<CMirellDockingControlBar> m_pBasketPane;
};
