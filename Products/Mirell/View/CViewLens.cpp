#include "Products/Mirell/View/CViewLens.h"

#include "Common/PImage/ToQImage.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/View/CAdvancing.h"
#include "Products/Mirell/View/CLensPreviewBox.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/CViewMode.h"
#include "Products/Mirell/View/CViewModeToolbar.h"
#include "Products/Mirell/View/CViewSaving.h"

#include <QToolButton>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

const QString s_value = u"MirellLensType"_s;

RegKey Settings()
{
    return {RegRoot::User, QString::fromUtf16(ApplicationKeyPath)};
}

// That of last time, where people want it to stay.
LensKind Remembered(COptions& options)
{
    if (!options.Get<CViewerOptions>()->lensSel)
        return LensKind::None;
    const auto kind = LensKind(Settings().GetDWORD(s_value, uint32_t(LensKind::None)));
    return kind >= LensKind::SoftGlow && kind <= LensKind::Sepia ? kind : LensKind::None;
}

} // namespace

CViewLens::CViewLens(IViewerHost& host)
    : CViewerFeature(host)
    , m_view(host.Get<CViewMode>().View())
    , m_kind(Remembered(*host.GetOptions()))
{
    m_view.SetLens(m_kind);
    const auto canShow = [this](CmdUI& ui) { ui.enabled = CanShow(); };
    On(
        Cmd::QuickEffects, [this] { OpenPreviews(); }, canShow);
    for (const auto& [id, kind] : {std::pair{Cmd::NoQuickEffect, LensKind::None},
             {Cmd::BlackAndWhiteLook, LensKind::BlackAndWhite}, {Cmd::SoftGlowLook, LensKind::SoftGlow},
             {Cmd::ToyCameraLook, LensKind::ToyCamera}, {Cmd::SepiaLook, LensKind::Sepia}})
        OnToggle(
            id, [this, kind = kind] { return m_view.GetLens() == kind; }, [this, kind = kind](bool) { Choose(kind); },
            canShow);
    const auto onThisPicture = [this](int id, LensKind kind, const Update& update) {
        OnToggle(
            id, [this, kind] { return m_view.GetLens() == kind; },
            [this, id, kind](bool on) {
                m_host.Get<CAdvancing>().Stop();
                Show(on ? kind : m_kind);
                if (on)
                    ShowScreenMessage(&m_view, CommandName(id));
            },
            update);
    };
    onThisPicture(Cmd::BalancedLight, LensKind::LocalContrast, canShow);
    onThisPicture(Cmd::LevelsInView, LensKind::AutoLevels, [this](CmdUI& ui) {
        const ViewPage& page = m_view.GetPage();
        // Of an animation only one frame would be saved.
        ui.enabled = m_host.Get<CViewSaving>().CanSaveChanged() && page.bitsPerPixel >= 24 && !page.isAnimated;
    });

    connect(&Listing(), &CViewerListing::CurrentChanged, this, &CViewLens::ShowUsual);
    connect(&Frame().Actions(), &CommandActions::Updated, this, &CViewLens::ShowName);
}

CViewLens::~CViewLens()
{
    delete m_previews;
}

bool CViewLens::CanShow() const
{
    const DirEntryRefCountPtr entry = Listing().GetCurrent();
    return entry && !entry->IsMedia();
}

// What was for one picture ends with it, and when the person goes on to edit it.
void CViewLens::ShowUsual()
{
    ClosePreviews();
    Show(CanShow() ? m_kind : LensKind::None);
}

void CViewLens::Show(LensKind kind)
{
    m_view.SetLens(kind);
    m_host.Get<CViewMode>().ChooseRawRendering();
}

void CViewLens::Choose(LensKind kind)
{
    Show(m_kind = kind);
    (void)Settings().SetDWORD(s_value, uint32_t(kind));
}

void CViewLens::OpenPreviews()
{
    ClosePreviews();
    CDIBPtr picture = m_view.GetPage().dib;
    if (!m_view.GetPage().isComplete)
        picture = FromQImage(m_host.GetCurrentThumbnail());
    m_previews = new CLensPreviewBox(m_view, picture, m_view.GetLens());
    connect(m_previews, &CLensPreviewBox::LensChosen, this, [this](LensKind kind) {
        Choose(kind);
        Frame().Actions().ScheduleUpdate();
    });
    m_previews->Open(FindButton());
}

void CViewLens::ClosePreviews()
{
    if (m_previews)
        m_previews->close();
}

// Whenever people choose the buttons of the bar, it may become another one, or go.
QToolButton* CViewLens::FindButton() const
{
    return qobject_cast<QToolButton*>(
        m_host.Get<CViewMode>().ToolBar().widgetForAction(Frame().Actions().Get(Cmd::QuickEffects)));
}

// The button says through what one looks.
void CViewLens::ShowName()
{
    const QString name = m_view.GetLens() == LensKind::None ? QString() : CLensPreviewBox::NameOf(m_view.GetLens());
    Frame().Actions().Get(Cmd::QuickEffects)->setIconText(name);
    if (QToolButton* const button = FindButton())
        button->setToolButtonStyle(name.isEmpty() ? Qt::ToolButtonIconOnly : Qt::ToolButtonTextBesideIcon);
}
