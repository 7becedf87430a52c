#include "Products/Mirell/People/CMirellMergePeopleDlg.h"

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/CMirellEdit.h"
#include "Common/ThemeLib/Controls/LetType.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QComboBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

using orv::Str;

QString CMirellMergePeopleDlg::Ask(QWidget* owner, const QStringList& names)
{
    CMirellDialog dialog(owner, Str(224020, "Merge people"), 420);
    dialog.setObjectName(QStringLiteral("MergePeople"));
    constexpr qsizetype Most = 8; // that are read one by one
    QLabel* const sentence = Note(
        Str(224021, "%1 become one person. All their faces get this name:")
            .arg(names.size() > Most ? Str(224067, "%1 people").arg(names.size()) : names.join(QStringLiteral(", "))));
    sentence->setWordWrap(true);
    dialog.Body()->addWidget(sentence);

    auto* const name = new QComboBox;
    name->setObjectName(QStringLiteral("MergedName"));
    name->setAccessibleName(Str(41701, "Name"));
    LetType(*name);
    name->addItems(names);
    name->setValidator(new CTextRules({.maxChars = RoomForNames(60, names)}, name)); // those of files may be longer
    dialog.Body()->addWidget(name);

    QPushButton* const merge = dialog.SetAction(Str(224022, "Merge"));
    QObject::connect(name, &QComboBox::editTextChanged, merge,
        [merge](const QString& text) { merge->setEnabled(!text.trimmed().isEmpty()); });
    name->setFocus();
    return dialog.exec() == QDialog::Accepted ? name->currentText().trimmed() : QString();
}
