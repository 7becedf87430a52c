#include "Products/Mirell/Actions/Panel/ActionDialogs.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/CMirellEdit.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/Controls/LetType.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/ShortList.h"
#include "Products/Mirell/Actions/ActionPack.h"
#include "Products/Mirell/Actions/CActionCategoryManager.h"
#include "Products/Mirell/Actions/Panel/ActionLabel.h"
#include "Products/Mirell/Actions/Panel/CActionsTreeCtrl.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QPushButton>
#include <QRadioButton>
#include <QToolButton>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

CTextRules::Rules NameRules()
{
    return {.maxChars = LongestActionName, .refused = CharactersRefusedInActionNames.toString()};
}

// Until the work has ended: when it throws, the progress window has told that.
tl::unexpected<Error> Stopped()
{
    return Failure("stopped", ECANCELED);
}

// Runs it on a worker; a window comes when that takes a while. The failure is told with the sentence before it.
bool Run(
    QWidget* owner, const QString& title, const QString& failed, const std::function<Result<>(MP_Callbacks&)>& work)
{
    Result<> result = Stopped();
    CMirellMarqueeProgressDialog::Run(owner, {.title = title, .work = [&](MP_Callbacks& progress) {
                                                  result = work(progress);
                                                  return true;
                                              }});
    if (!result && result.error().code != ECANCELED)
        MirellMessageBox(owner, failed + u' ' + DescribeActionFileFailure(result.error()));
    return result.has_value();
}

QComboBox* MakeCategoryBox(const CActionCategoryManager& categories, const QString& chosen)
{
    auto* box = new QComboBox;
    LetType(*box);
    box->setValidator(new CTextRules(NameRules(), box));
    box->addItems(categories.GetCategoryNames());
    box->setCurrentText(chosen);
    box->setAccessibleName(Str(155006, "Category"));
    return box;
}

QWidget* InOneLine(QWidget* field, QWidget* button)
{
    auto* line = new QWidget;
    auto* row = new QHBoxLayout(line);
    row->setContentsMargins({});
    row->addWidget(field, 1);
    row->addWidget(button);
    return line;
}

QString NameOf(const QString& path)
{
    return ToDisplayName(path);
}

} // namespace

// ---- One action

AfterRecording AskForRecordedAction(
    QWidget* owner, CActionScriptManager& actions, const QString& category, NamedAction& answer)
{
    CMirellDialog dialog(owner, Str(155008, "Save the action"), 440);
    auto* form = new CFormPage(90);
    auto* name = new CMirellAlphanumericEdit(NameRules());
    name->setObjectName(u"ActionName"_s);
    form->AddRow(Str(120132, "Name"), name);
    QComboBox* const categories = MakeCategoryBox(actions.Categories(), category);
    form->AddRow(Str(155006, "Category"), categories);
    dialog.Body()->addWidget(form);

    constexpr int Discarded = 3;
    QPushButton* const discard = PushButton(Str(155009, "Discard"));
    QPushButton* const goOn = PushButton(Str(155010, "Go on recording"));
    QPushButton* const save = PushButton(Str(123036, "Save"), ButtonKind::Default);
    dialog.SetButtons({discard, nullptr, goOn, save});
    QObject::connect(discard, &QPushButton::clicked, &dialog, [&] { dialog.done(Discarded); });
    QObject::connect(goOn, &QPushButton::clicked, &dialog, &QDialog::reject);
    QObject::connect(save, &QPushButton::clicked, &dialog, [&] {
        answer = {name->text().trimmed(), categories->currentText().trimmed()};
        if (actions.FindByName(answer.name))
            MirellMessageBox(&dialog, Str(23373, "There is already an action with this name. Enter another name."));
        else
            dialog.accept();
    });
    const auto update = [=] {
        save->setEnabled(!name->text().trimmed().isEmpty() && !categories->currentText().trimmed().isEmpty());
    };
    QObject::connect(name, &QLineEdit::textChanged, &dialog, update);
    QObject::connect(categories, &QComboBox::currentTextChanged, &dialog, update);
    update();
    name->setFocus();
    const int result = dialog.exec();
    return result == QDialog::Accepted ? AfterRecording::Save
        : result == Discarded          ? AfterRecording::Discard
                                       : AfterRecording::GoOn;
}

ActionPtr SaveRecordedAction(
    QWidget* owner, CActionScriptManager& actions, const NamedAction& named, const ActionSteps& steps)
{
    const QString title = Str(25859, "Saving action “%1”").arg(named.name);
    ActionPtr saved;
    const auto save = [&](MP_Callbacks&) -> Result<> {
        const Result<ActionPtr> added = actions.Add(named.name, steps);
        if (!added)
            return tl::unexpected(added.error());
        saved = *added;
        return {};
    };
    if (Run(owner, title, Str(155011, "The action couldn't be saved, and is still there."), save)
        && named.category.compare(CActionCategoryManager::GetDefaultCategory(), Qt::CaseInsensitive) != 0)
        Run(owner, title, Str(155044, "The action is saved, but not in the category “%1”.").arg(named.category),
            [&](MP_Callbacks&) { return actions.Categories().MoveActions({saved->GetGuid()}, named.category); });
    return saved;
}

bool RenameAction(QWidget* owner, CActionScriptManager& actions, const Action& action)
{
    QString name = action.GetName();
    for (;;) {
        const std::optional<QString> chosen = AskForName(owner,
            {.title = Str(155012, "Rename action"),
                .label = Str(120132, "Name"),
                .action = Str(41318, "Rename"),
                .name = name,
                .refused = CharactersRefusedInActionNames.toString(),
                .maxChars = LongestActionName});
        if (!chosen || *chosen == action.GetName())
            return false;
        name = *chosen;
        const ActionPtr other = actions.FindByName(name);
        if (!other || other->GetGuid() == action.GetGuid())
            break;
        MirellMessageBox(owner, Str(23373, "There is already an action with this name. Enter another name."));
    }
    return Run(owner, Str(155012, "Rename action"),
        Str(155013, "The action “%1” couldn't be renamed.").arg(action.GetName()),
        [&](MP_Callbacks&) { return actions.Rename(action.GetGuid(), name); });
}

bool DeleteAction(QWidget* owner, CActionScriptManager& actions, const Action& action)
{
    if (MirellMessageBox(owner, Str(25766, "Delete the action “%1”?").arg(GetShownName(action.GetName())),
            MessageButtons::OkCancel, MessageIcon::Warning,
            {.action = Str(25832, "Delete"),
                .title = Str(25765, "Delete action"),
                .defaultAnswer = MessageAnswer::Cancel})
        != MessageAnswer::Ok)
        return false;
    return Run(owner, Str(25765, "Delete action"),
        Str(155014, "The action “%1” couldn't be deleted.").arg(action.GetName()),
        [&](MP_Callbacks&) { return actions.Remove(action.GetGuid()); });
}

// ---- Categories

bool ChangeCategoryOf(QWidget* owner, CActionScriptManager& actions, const Action* action)
{
    CMirellDialog dialog(owner, Str(32577, "Change category"), 460);
    auto* form = new CFormPage(90);
    QComboBox* const category = MakeCategoryBox(actions.Categories(), CActionCategoryManager::GetDefaultCategory());
    form->AddRow(Str(155006, "Category"), category);
    dialog.Body()->addWidget(form);
    auto* const tree = new CActionsTreeCtrl(actions, CActionsTreeCtrl::Show::All);
    tree->setMinimumHeight(300);
    if (action)
        tree->CheckAction(action->GetGuid());
    dialog.Body()->addWidget(tree);
    QPushButton* const move = dialog.SetAction(Str(155015, "Move"));
    const auto update
        = [=] { move->setEnabled(!category->currentText().trimmed().isEmpty() && tree->HasCheckedItem()); };
    QObject::connect(category, &QComboBox::currentTextChanged, &dialog, update);
    QObject::connect(tree, &CActionsTreeCtrl::ChecksChanged, &dialog, update);
    update();
    if (dialog.exec() != QDialog::Accepted)
        return false;
    return Run(owner, Str(32577, "Change category"), Str(155016, "The categories couldn't be saved."),
        [&, guids = tree->GetCheckedActions(), name = category->currentText().trimmed()](
            MP_Callbacks&) { return actions.Categories().MoveActions(guids, name); });
}

QString AddActionCategory(QWidget* owner, CActionScriptManager& actions)
{
    QString name;
    for (;;) {
        const std::optional<QString> chosen = AskForName(owner,
            {.title = Str(29654, "New category"),
                .label = Str(120132, "Name"),
                .action = Str(124010, "Create"),
                .name = name,
                .refused = CharactersRefusedInActionNames.toString(),
                .maxChars = LongestActionName});
        if (!chosen)
            return {};
        name = *chosen;
        if (!actions.Categories().CategoryExists(name))
            break;
        MirellMessageBox(owner, Str(29640, "There is already a category with this name. Enter another name."));
    }
    const bool isDone = Run(owner, Str(29654, "New category"), Str(155016, "The categories couldn't be saved."),
        [&](MP_Callbacks&) { return actions.Categories().AddCategory(name); });
    return isDone ? name : QString();
}

bool DeleteActionCategory(QWidget* owner, CActionScriptManager& actions, const QString& category)
{
    if (MirellMessageBox(owner,
            Str(29650, "Delete the category “%1”? Its actions move to “%2”.")
                .arg(category, CActionCategoryManager::GetDefaultCategory()),
            MessageButtons::OkCancel, MessageIcon::Warning,
            {.action = Str(25832, "Delete"),
                .title = Str(29651, "Delete category"),
                .defaultAnswer = MessageAnswer::Cancel})
        != MessageAnswer::Ok)
        return false;
    return Run(owner, Str(29651, "Delete category"), Str(155016, "The categories couldn't be saved."),
        [&](MP_Callbacks&) { return actions.Categories().DeleteCategory(category); });
}

// ---- Packages

void ImportActions(QWidget* owner, CActionScriptManager& actions)
{
    CMirellDialog dialog(owner, Str(30998, "Import actions"), 520);
    auto* form = new CFormPage(90);
    auto* const path = new QLineEdit;
    path->setObjectName(u"PackagePath"_s);
    path->setAccessibleName(Str(155017, "Package"));
    QToolButton* const browse = IconButton(u"folder"_s, Str(31001, "Choose a package of actions"));
    QObject::connect(browse, &QToolButton::clicked, &dialog, [&] {
        const QString chosen = BrowseForFile(&dialog,
            {.title = Str(31001, "Choose a package of actions"),
                .kinds = u"%1 (*.%2)"_s.arg(Str(32568, "Actions"), ActionPackExtension),
                .path = FromTypedPath(path->text().trimmed()),
                .folder = GetKnownFolder(KnownFolder::Desktop)});
        if (!chosen.isEmpty())
            path->setText(ToDisplayName(chosen));
    });
    form->AddRow(Str(155017, "Package"), InOneLine(path, browse));
    auto* const keep = new QRadioButton(Str(155018, "Keep the categories of the package"));
    auto* const into = new QRadioButton(Str(155019, "Put all into one category"));
    QComboBox* const category = MakeCategoryBox(actions.Categories(), CActionCategoryManager::GetDefaultCategory());
    keep->setChecked(true);
    category->setEnabled(false);
    QObject::connect(into, &QRadioButton::toggled, category, &QWidget::setEnabled);
    form->AddRow({}, keep);
    form->AddRow({}, into);
    form->AddRow(Str(155006, "Category"), category);
    dialog.Body()->addWidget(form);
    QPushButton* const import = dialog.SetAction(Str(155020, "Import"));
    const auto update = [=] {
        import->setEnabled(
            !path->text().trimmed().isEmpty() && (keep->isChecked() || !category->currentText().trimmed().isEmpty()));
    };
    QObject::connect(path, &QLineEdit::textChanged, &dialog, update);
    QObject::connect(into, &QRadioButton::toggled, &dialog, update);
    QObject::connect(category, &QComboBox::currentTextChanged, &dialog, update);
    update();

    QString file;
    const QString extension = u'.' + ActionPackExtension.toString();
    for (;;) {
        if (dialog.exec() != QDialog::Accepted)
            return;
        file = FromTypedPath(ExpandHome(path->text().trimmed()));
        if (PathHasExtension(file, ActionPackExtension.toString()))
            break;
        MirellMessageBox(
            owner, Str(31019, "This isn't a package of actions. Choose a file that ends in “%1”.").arg(extension));
    }

    Result<ActionPackImport> result;
    const auto outcome = CMirellMarqueeProgressDialog::Run(owner,
        {.title = Str(30998, "Import actions"),
            .text = Str(31046, "Importing actions…"),
            .work = [&](MP_Callbacks& progress) {
                result = ImportActionPack(actions, file,
                    keep->isChecked() ? std::nullopt : std::optional(category->currentText().trimmed()),
                    [&](int done, int total) {
                        progress.SetPos(done, total);
                        return !progress.IsCancelled();
                    });
                return true;
            }});
    if (outcome == ORV_ProgressMarqueeResult::Failed) // it has said why
        return;
    if (!result) {
        const QString why = result.error().code == ECANCELED ? Str(31047, "The import was cancelled.")
            : result.error().code == ENOENT                  ? Str(1363, "The file doesn't exist any more.")
                                            : Str(31018, "The actions can't be imported. The package may be damaged.");
        return void(MirellMessageBox(owner, why));
    }
    const qsizetype count = result->added.size() + result->skipped + result->failed.size();
    QString text = Str(23363, "%1 of %2 actions were imported from “%3”. %4 were skipped.")
                       .arg(result->added.size())
                       .arg(count)
                       .arg(NameOf(GetFileNamePart(file)), QString::number(result->skipped));
    if (!result->failed.isEmpty())
        text += u"\n\n"_s + Str(155021, "These can't be used:") + u'\n' + ShortList(result->failed, 12);
    if (!result->categoriesProblem.isEmpty())
        text += u"\n\n"_s + Str(155016, "The categories couldn't be saved.") + u' ' + result->categoriesProblem;
    MirellMessageBox(
        owner, text, MessageButtons::Ok, result->failed.isEmpty() ? MessageIcon::Information : MessageIcon::Warning);
}

void ExportActions(QWidget* owner, CActionScriptManager& actions)
{
    CMirellDialog dialog(owner, Str(30999, "Export actions"), 520);
    auto* const tree = new CActionsTreeCtrl(actions, CActionsTreeCtrl::Show::OwnActions);
    tree->setMinimumHeight(260);
    dialog.Body()->addWidget(tree);
    auto* form = new CFormPage(90);
    auto* const name = new CMirellAlphanumericEdit(NameRules());
    name->setObjectName(u"PackageName"_s);
    form->AddRow(Str(120132, "Name"), name);
    auto* const folder = new QLineEdit(NameOf(GetKnownFolder(KnownFolder::Desktop)));
    folder->setObjectName(u"PackageFolder"_s);
    folder->setAccessibleName(Str(980, "Folder"));
    QToolButton* const browse = IconButton(u"folder"_s, Str(31007, "Choose a folder for the package"));
    QObject::connect(browse, &QToolButton::clicked, &dialog, [&] {
        const QString chosen
            = BrowseForFolderDialog(&dialog, folder->text(), Str(31007, "Choose a folder for the package"));
        if (!chosen.isEmpty())
            folder->setText(NameOf(chosen));
    });
    form->AddRow(Str(980, "Folder"), InOneLine(folder, browse));
    const QCheckBox* const withCategories = form->AddCheck(Str(155022, "With their categories"), true);
    dialog.Body()->addWidget(form);
    QPushButton* const write = dialog.SetAction(Str(155023, "Export"));
    const auto update = [=] {
        write->setEnabled(
            !name->text().trimmed().isEmpty() && !folder->text().trimmed().isEmpty() && tree->HasCheckedItem());
    };
    QObject::connect(name, &QLineEdit::textChanged, &dialog, update);
    QObject::connect(folder, &QLineEdit::textChanged, &dialog, update);
    QObject::connect(tree, &CActionsTreeCtrl::ChecksChanged, &dialog, update);
    update();

    while (dialog.exec() == QDialog::Accepted) {
        const QString place = SetTrailingSlash(FromTypedPath(ExpandHome(folder->text().trimmed())), Slash::Remove);
        const QString path
            = PathCombine(place, AppendExtension(name->text().trimmed(), ActionPackExtension.toString()));
        const QStringList guids = tree->GetCheckedActions();
        Result<QStringList> missing = Stopped();
        CMirellMarqueeProgressDialog::Run(owner,
            {.title = Str(30999, "Export actions"),
                .text = Str(31045, "Exporting actions (%1)…").arg(guids.size()),
                .work = [&](MP_Callbacks& progress) {
                    if (const Result<> made = CreateFolders(place); !made)
                        missing = Failure(made.error().message); // its code would mean the actions
                    else
                        missing = ExportActionPack(actions, guids, path,
                            withCategories->isChecked() ? PackCategories::With : PackCategories::Without,
                            [&](int, int) { return !progress.IsCancelled(); });
                    return true;
                }});
        if (missing) {
            QString text = Str(23364, "The actions were exported to “%1”.").arg(NameOf(path));
            if (!missing->isEmpty())
                text += Str(31039, " These actions weren't exported: %1.").arg(missing->join(u", "_s));
            return void(MirellMessageBox(owner, text, MessageButtons::Ok, MessageIcon::Information));
        }
        const int code = missing.error().code;
        if (code == ECANCELED)
            return;
        MirellMessageBox(owner,
            code == EEXIST ? Str(31014, "There is already a package with this name in “%1”. Enter another name.")
                                 .arg(NameOf(place))
                : code == ENOENT ? Str(31038, "No actions were exported.")
                                 : Str(31022, "The actions can't be exported. Check that there is enough free space"));
    }
}

bool MoveActionsFolder(QWidget* owner, CActionScriptManager& actions, const QString& folder)
{
    return Run(owner, Str(155024, "Move actions"),
        Str(25836, "The actions couldn't be copied. The old folder stays in use."), [&](MP_Callbacks& progress) {
            return actions.MoveActionsFolder(folder, [&](int done, int total) {
                progress.SetPos(done, total);
                return !progress.IsCancelled();
            });
        });
}
