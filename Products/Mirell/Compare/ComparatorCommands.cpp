// What people can do in the window that compares pictures.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CKeptVersions.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/PImage/ToneCurveFile.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/OutputPage.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/RImage/View/ZoomSteps.h"
#include "Common/Settings/CCompareOptions.h"
#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/CatalogPanes/Commands.h"
#include "Products/Mirell/Chrome/Commands.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/Compare/CAddFileView.h"
#include "Products/Mirell/Compare/CCImageView.h"
#include "Products/Mirell/Compare/CDlgComparePropsMain.h"
#include "Products/Mirell/Compare/CImageBar.h"
#include "Products/Mirell/Compare/CImageComparator.h"
#include "Products/Mirell/Compare/CImageViewFrame.h"
#include "Products/Mirell/Compare/Commands.h"
#include "Products/Mirell/Compare/CPropertiesPanel.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/PictureView/CZoomToDlg.h"
#include "Products/Mirell/SelectItems/CCXSelectItemsDialog.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/SubModes/SavedPictures.h"
#include "Products/Mirell/Trees/Assignment.h"
#include "Products/Mirell/Trees/CatalogMenus.h"
#include "Products/Mirell/Trees/Commands.h"
#include "Products/Mirell/Trees/NewCategory.h"

#include <QApplication>
#include <QMenu>

using namespace Qt::StringLiterals;
using orv::CCompareOptions;
using orv::Str;
using orv::ZoomMode;

// The list below takes rating, label and copying for what is selected in it.
bool CImageComparator::OnCmdMsg(int id, CmdUI* ui)
{
    return CModeFrameWnd::OnCmdMsg(id, ui) || (m_strip && m_strip->OnCmdMsg(id, ui));
}

void CImageComparator::TakeWindowCommands()
{
    On(Cmd::LeaveComparison, [this] { close(); });
    On(Cmd::AcceptComparison, [this] { Accept(); });
    On(Cmd::Quit, [] { Application()->GetModeRegistry().CloseAllModeFrames(); });
    On(Cmd::Help, [] { ShowHelp(Topic::Contents); });
    On(Cmd::HelpOnComparing, [] { ShowHelp(Topic::Comparing); });
    Actions().Provide(u"Compare.Categories"_s, [this](QMenu& menu) {
        menu.clear();
        menu.addSeparator();
        menu.addAction(Actions().Get(Cmd::NewTopCategory));
        menu.addAction(Actions().Get(Cmd::RemoveAllCategories));
        FillAssignmentMenu(menu, *this, CatalogKind::Category, GetTargets());
    });
}

// ---- How they are shown

void CImageComparator::TakeViewCommands()
{
    const auto options = GetOptions()->Get<CCompareOptions>();
    On(
        Cmd::OnePicture, Cmd::FourPictures, [this](int id) { SetPaneCount(id - Cmd::OnePicture + 1); },
        [this](CmdUI& ui) {
            const int count = ui.id - Cmd::OnePicture + 1;
            ui.enabled = m_strip && m_strip->GetItemCount() >= count;
            ui.checkable = true;
            ui.checked = m_images && m_images->GetPaneCount() == count;
        });
    On(Cmd::NextComparedPane,
        [this] { m_images->SetActivePane((m_images->GetActivePane() + 1) % m_images->GetPaneCount()); });
    for (const auto& [id, direction] : {std::pair{Cmd::NextPicture, 1}, {Cmd::PreviousPicture, -1}})
        On(
            id,
            [this, direction = direction] {
                m_images->ShowItem(
                    m_images->GetActivePane(), m_images->FindFreeItem(m_images->GetActivePane(), direction));
            },
            [this, direction = direction](
                CmdUI& ui) { ui.enabled = m_images && m_images->FindFreeItem(m_images->GetActivePane(), direction); });

    // Zoom
    for (const auto& [id, direction] : {std::pair{Cmd::ZoomIn, 1}, {Cmd::ZoomOut, -1}})
        On(
            id, [this, direction = direction] { m_images->StepZoom(direction); },
            [this, direction = direction](CmdUI& ui) {
                const double zoom = m_images ? m_images->ActiveView().GetZoom() : 1;
                ui.enabled = orv::NextZoomStep(zoom, direction) != zoom;
            });
    for (const auto& [id, mode] :
        {std::pair{Cmd::ActualSize, ZoomMode::ActualSize}, {Cmd::FitWidth, ZoomMode::FitWidth},
            {Cmd::FitHeight, ZoomMode::FitHeight}, {Cmd::FitWindow, ZoomMode::FitWindow}})
        On(
            id,
            [=, this, mode = mode] {
                options->compareZoomMode = int(mode);
                m_images->SetZoomMode(mode);
            },
            [this, mode = mode](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = m_images && m_images->ActiveView().GetZoomMode() == mode;
            });
    On(Cmd::ZoomTo, [this] { AskForZoom(); });

    const auto toggle = [=, this](int id, orv::Option<bool> CCompareOptions::*option) {
        OnToggle(
            id, [=] { return ((*options.Lock()).*option).Get(); },
            [=, this](bool on) {
                (*options.Lock()).*option = on;
                m_images->ApplyOptions();
                m_panel->ApplyChannels();
            });
    };
    toggle(Cmd::LockZoom, &CCompareOptions::compareZoomLock);
    toggle(Cmd::LockPosition, &CCompareOptions::comparePanLock);
    toggle(Cmd::PaneHistograms, &CCompareOptions::compareHistogram);
    toggle(Cmd::HistogramOfGrey, &CCompareOptions::compareHistGrey);
    toggle(Cmd::HistogramOfRed, &CCompareOptions::compareHistRed);
    toggle(Cmd::HistogramOfGreen, &CCompareOptions::compareHistGreen);
    toggle(Cmd::HistogramOfBlue, &CCompareOptions::compareHistBlue);
    toggle(Cmd::PaneTexts, &CCompareOptions::compareText);
    toggle(Cmd::PaneButtons, &CCompareOptions::prevNextButtons);
    const auto display = GetOptions()->Get<orv::CDisplayOptions>();
    OnToggle(
        Cmd::SquarePixels, [=] { return display->viewingResampleLevel == 1; },
        [=, this](bool on) {
            display->viewingResampleLevel = on ? 1 : 0;
            m_images->ApplyOptions();
        });
    OnToggle(
        Cmd::ExposureWarning, [=] { return options->compareOEWarning || options->compareUEWarning; },
        [=, this](bool /*on*/) { // each for itself: who warns of one only gets the other
            options->compareOEWarning = !options->compareOEWarning;
            options->compareUEWarning = !options->compareUEWarning;
            m_images->ApplyOptions();
        });
    On(Cmd::ChooseComparedTexts, [this] { ChooseTexts(); });
}

void CImageComparator::SetPaneCount(int count)
{
    m_images->SetPaneCount(count);
    // The pane tells about one picture.
    const bool isSingle = m_images->GetPaneCount() == 1;
    GiveUp(Cmd::OnePicturePane);
    OnToggle(
        Cmd::OnePicturePane, [this] { return m_panel->isVisible(); },
        [this](bool show) {
            GetOptions()->Get<CCompareOptions>()->propertiesPanel = show;
            m_panel->setVisible(show);
        },
        [this](CmdUI& ui) { ui.enabled = m_images->GetPaneCount() == 1; });
    m_panel->setVisible(isSingle && GetOptions()->Get<CCompareOptions>()->propertiesPanel);
    m_images->Pane(0).CountTonesFor(m_panel->isVisible());
    UpdateTitle();
}

void CImageComparator::AskForZoom()
{
    CZoomToDlg dialog(this, m_images->ActiveView().GetZoom(), {});
    if (dialog.exec() != QDialog::Accepted)
        return;
    if (dialog.GetMode() == ZoomMode::Locked)
        return m_images->SetZoom(dialog.GetZoom());
    GetOptions()->Get<CCompareOptions>()->compareZoomMode = int(dialog.GetMode());
    m_images->SetZoomMode(dialog.GetMode());
}

void CImageComparator::ChooseTexts()
{
    CDlgComparePropsMain dialog(this, m_fields);
    if (dialog.exec() != QDialog::Accepted)
        return;
    m_fields = dialog.GetSets();
    ReadTexts(m_strip->GetItems());
}

void CImageComparator::ShowMenu(const char* list, QPoint globalPosition)
{
    QMenu* const menu = Actions().MakeMenu(QString::fromLatin1(list), this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(globalPosition);
}

// ---- What is done with them

void CImageComparator::TakeItemCommands()
{
    const auto hasTarget = [this](CmdUI& ui) { ui.enabled = m_strip && !GetTargets().IsEmpty(); };
    On(
        Cmd::KeepPicture,
        [this] {
            const CDirRefTable items = GetTargets();
            m_strip->SetKept(items, !m_strip->IsKept(items.GetAt(0)));
        },
        [=, this](CmdUI& ui) {
            hasTarget(ui);
            ui.checkable = true;
            ui.checked = ui.enabled && m_strip->IsKept(GetTargets().GetAt(0));
        });
    On(
        Cmd::KeepOnlyThis,
        [this] {
            const CDirRefTable items = GetTargets();
            m_strip->SetKept(m_strip->GetItems(), false);
            m_strip->SetKept(items, true);
        },
        hasTarget);
    On(Cmd::KeepAllPictures, [this] { m_strip->SetKept(m_strip->GetItems(), true); });
    On(Cmd::KeepNoPicture, [this] { m_strip->SetKept(m_strip->GetItems(), false); });
    On(
        Cmd::Tag,
        [this] { // at once, whatever becomes of the comparison
            const CDirRefTable items = GetTargets();
            const bool tag = !items[0]->IsTagged();
            m_strip->SetKept(items, tag);
            m_strip->ChangeEntries(items, [tag](IDirEntry& item) { return item.SetTagged(tag); });
        },
        [=, this](CmdUI& ui) {
            hasTarget(ui);
            ui.checkable = true;
            ui.checked = ui.enabled && GetTargets()[0]->IsTagged();
        });

    On(
        Cmd::ClosePicture, [this] { RemoveFromComparison(GetTargets()); }, hasTarget);
    On(
        Cmd::DeletePicture,
        [this] { CFileOperation::Delete(*this, GetTargets(), QApplication::keyboardModifiers() & Qt::ShiftModifier); },
        [=, this](CmdUI& ui) {
            hasTarget(ui);
            const CDirRefTable items = ui.enabled ? GetTargets() : CDirRefTable();
            ui.enabled = ui.enabled && std::all_of(items.begin(), items.end(), [](const auto& item) {
                return item->GetCapabilities().canDelete;
            });
        });
    On(
        Cmd::SavePictureAs, [this] { SaveActivePictureAs(); },
        [this](CmdUI& ui) { ui.enabled = m_images && m_images->GetActiveItem(); });

    On(
        Cmd::ShowInPane, [this] { m_images->ShowItem(m_images->GetActivePane(), m_strip->GetSelection().GetAt(0)); },
        [this](CmdUI& ui) {
            ui.enabled = m_strip && m_strip->GetSelectedCount() == 1
                && m_strip->GetSelection()[0] != m_images->GetActiveItem();
        });
    const auto move = [this](int id, auto place) {
        const auto rows = [this] { return m_strip ? m_strip->GetListCtrl()->GetSelectedRows() : std::vector<int>(); };
        On(
            id, [=, this] { m_strip->MoveSelectionTo(place(rows())); },
            [=, this](CmdUI& ui) {
                ui.enabled = !rows().empty() && place(rows()) >= 0 && place(rows()) <= m_strip->GetItemCount();
            });
    };
    move(Cmd::MoveItForward, [](const std::vector<int>& rows) { return rows.front() - 1; });
    move(Cmd::MoveItBack, [](const std::vector<int>& rows) { return rows.back() + 2; });
    On(Cmd::AddComparedPictures, [this] { AddPictures(); });
    On(Cmd::ViewAlone, [this] {
        CDirRefTable files({GetTargets().GetAt(0)});
        files.MergeNew(m_strip->GetItems());
        if (!files.IsEmpty())
            CImageViewFrame(files, *GetOptions(), this).exec();
    });
    On(
        Cmd::StoreToneCurve, [this] { StoreToneCurve(); },
        [this](CmdUI& ui) { ui.enabled = m_images && m_images->GetPaneCount() == 2; });

    On(
        Cmd::RemoveAllCategories, [this] { RemoveAllAssignments(*this, CatalogKind::Category, GetTargets()); },
        hasTarget);
    On(
        Cmd::NewTopCategory, [this] { GiveNewCategory(*this, GetTargets()); }, hasTarget);
}

void CImageComparator::SaveActivePictureAs()
{
    const DirEntryRefCountPtr source = m_images->GetActiveItem();
    orv::SaveAsParams params;
    params.sourcePath = source->GetPath();
    params.page = m_images->ActiveView().GetPage().page;
    CKeptVersions originals(GetDataManager()->GetOriginalsController());
    params.originals = &originals;
    params.initialFolder = m_saveFolder;
    const DirEntryRefCountPtr saved = SavePicture(*this, params, source);
    if (!saved)
        return;
    m_saveFolder = orv::GetParentPath(params.targetPath);
    AnnounceSavedPicture(*this, source, saved, params.keepCatalogData);
}

void CImageComparator::StoreToneCurve()
{
    const orv::ViewPage &from = m_images->Pane(0).View().GetPage(), &to = m_images->Pane(1).View().GetPage();
    if (from.nativeSize.isEmpty() || from.nativeSize != to.nativeSize) {
        MirellMessageBox(this, Str(268253, "The two pictures must have the same size in pixels."));
        return;
    }
    const QString path = orv::BrowseForNewFile(this,
        {.title = Str(268254, "Store the tone curve"),
            .kinds = Str(268255, "Text files (*.txt)"),
            .path = orv::GetParentPath(m_images->GetItem(0)->GetPath()),
            .name = u"Curve.txt"_s,
            .extension = u"txt"_s});
    if (path.isEmpty())
        return;
    Workers().Start(u"Tone curve"_s,
        [this, port = Port(), file = path,
            pages = std::array{std::pair{m_images->GetItem(0)->GetPath(), from.page},
                std::pair{m_images->GetItem(1)->GetPath(), to.page}}](orv::CThreadStore::CQuitThread& quit) {
            const orv::Progress goesOn = [&quit](int, int) { return !quit.IsQuitRequested(); };
            std::array<orv::CDIBPtr, 2> pictures;
            QString problem;
            for (size_t i = 0; i < pages.size() && problem.isEmpty(); ++i) {
                const auto image = orv::OpenImageShared(pages[i].first);
                const auto pixels = orv::MakeOutputPage(*image, {.page = pages[i].second, .progress = goesOn});
                if (pixels)
                    pictures[i] = *pixels;
                else
                    problem = QString::fromStdString(pixels.error().message);
            }
            if (problem.isEmpty() && !orv::WriteToneCurveFile(*pictures[0], *pictures[1], file, goesOn))
                problem = Str(268256, "“%1” can't be written. The disk may be full, or the folder write-protected.")
                              .arg(orv::GetFileNamePart(file));
            if (!problem.isEmpty() && !quit.IsQuitRequested())
                port.Post([this, problem] { MirellMessageBox(this, problem); });
        });
}

void CImageComparator::AddPictures()
{
    CCXSelectItemsDialog dialog({}, m_opener, this);
    if (dialog.RunAndCollect())
        m_strip->AddItems(dialog.GetChosenEntries().Filter(IsStillPicture));
}

// The other window goes on writing the tags when this one has gone.
void CImageComparator::Accept()
{
    CDirRefTable kept, changed;
    for (const DirEntryRefCountPtr& item : m_strip->GetItems()) {
        if (m_strip->IsKept(item))
            kept.Add(item);
        if (m_strip->IsKept(item) != item->IsTagged())
            changed.Add(item);
    }
    IBrowser& opener = m_opener;
    close();
    opener.GetFileListController()->ChangeEntries(
        changed, [kept](IDirEntry& item) { return item.SetTagged(kept.Find(DirEntryRefCountPtr(&item)) >= 0); });
    opener.SelectEntries(kept);
}
