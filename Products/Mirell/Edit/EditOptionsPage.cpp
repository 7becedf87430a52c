#include "Products/Mirell/Edit/EditOptionsPage.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/CEditModeOptions.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/CHyperLink.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/OptionsDialog/COptionsDlgTemplate.h"
#include "Products/Mirell/Shell/IApplication.h"

#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

QWidget* MakeFolderList(COptionsDlgTemplate& page, const PageValue<QStringList>& folders)
{
    auto* list = new QListWidget;
    list->setAccessibleName(Str(129029, "Folders of plug-ins"));
    list->setProperty(StyleMark::Framed, true);
    list->setFixedHeight(110);
    QPushButton *add = PushButton(Str(129030, "Add…")), *remove = PushButton(Str(129031, "Remove")),
                *open = PushButton(Str(129032, "Open"));
    const auto enable = [=] {
        remove->setEnabled(list->currentRow() >= 0);
        open->setEnabled(list->currentRow() >= 0);
    };
    page.Show([=] {
        const int row = list->currentRow();
        list->clear();
        for (const QString& folder : folders.get())
            list->addItem(ToDisplayName(folder));
        list->setCurrentRow(std::min(row, list->count() - 1));
        enable();
    });
    QObject::connect(list, &QListWidget::currentRowChanged, list, enable);
    QObject::connect(add, &QPushButton::clicked, list, [=, &page] {
        if (const QString chosen = BrowseForFolderDialog(&page, {}, Str(129029, "Folders of plug-ins"));
            !chosen.isEmpty())
            page.Change(folders, folders.get() << chosen);
    });
    QObject::connect(remove, &QPushButton::clicked, list, [=, &page] {
        QStringList rest = folders.get();
        rest.removeAt(list->currentRow());
        page.Change(folders, rest);
    });
    QObject::connect(open, &QPushButton::clicked, list, [=, &page] {
        const QString folder = folders.get().value(list->currentRow());
        if (folder == CEditModeOptions::GetUserPluginFolder())
            (void)CreateFolders(folder); // nobody has needed it before; when it can't be made, the next line says so
        OpenOrTell(&page, folder);
    });

    auto* field = new QWidget;
    auto* column = new QVBoxLayout(field);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(Look::RowGap);
    column->addWidget(list);
    auto* buttons = new QHBoxLayout;
    for (QPushButton* button : {add, remove, open})
        buttons->addWidget(button);
    buttons->addStretch();
    column->addLayout(buttons);
    return field;
}

void AddActionsFolder(COptionsDlgTemplate& page, const LockedRefPtr<CGlobalOptions>& global)
{
    const QString usual = LocalDataPath(u"Orv Systems/Actions/V10"_s);
    const PageValue<QString> folder = page.Bind(
        COptionsDlgTemplate::Storage<QString>{[global](COptions&) { return global->actions.GetActionsPath(); },
            [global](COptions&, const QString& path) { global->actions.SetActionsPath(path); }, usual});
    QWidget* field = page.AddFolder(Str(129033, "Folder"), folder, Str(129034, "Choose the folder for your actions"));
    // Beside the usual one lie those of other versions.
    page.Require(field, [=, before = folder.get(), root = GetParentPath(usual)] {
        const bool isRefused = folder.get() != before && IsBelowFolder(folder.get(), root)
            && !folder.get().startsWith(root + u"/v"_s, Qt::CaseInsensitive);
        return isRefused ? Str(29855, "This folder belongs to another version").arg(ToDisplayName(before)) : QString();
    });
}

} // namespace

void FillEditOptionsPage(COptionsDlgTemplate& page)
{
    page.AddCheck(Str(129035, "Show icons in the list of filters"), page.Bind(&CEditModeOptions::showEditModeIcons));
    page.AddCheck(Str(129036, "Save changes without asking"), page.Bind(&CEditModeOptions::autoSaveChanges));
    page.AddHeading(Str(129037, "Plug-in filters"));
    page.AddRow(Str(129038, "Folders"), MakeFolderList(page, page.Bind(&CEditModeOptions::pluginFolders)));
    if (!Application())
        return;
    page.AddHeading(Str(129039, "Actions"));
    AddActionsFolder(page, Application()->GetGlobalOptions());
}

void FillGuidelineOptionsPage(COptionsDlgTemplate& page)
{
    page.AddColour(Str(219045, "Colour of guides"), page.Bind(&CGuidelineOptions::guidelineColours));
    page.AddHeading(Str(142035, "Rulers"));
    page.AddRadios(Str(219046, "Unit"), page.Bind(&CGuidelineOptions::units),
        COptionsDlgTemplate::Numbered(
            {Str(142042, "&Pixels"), Str(142043, "&Centimetres"), Str(142044, "&Inches"), Str(142045, "Pe&r cent")}));
    page.AddNumber(Str(219047, "Pixels per inch"), page.Bind(&CGuidelineOptions::rulersPPI), 1, 100'000);
    page.AddCheck(Str(219048, "Use the picture's own resolution when it has one"),
        page.Bind(&CGuidelineOptions::rulersLoadDPIFromMetaData));
}
