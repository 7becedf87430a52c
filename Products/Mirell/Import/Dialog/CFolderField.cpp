#include "Products/Mirell/Import/Dialog/CFolderField.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ComboHistory.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace {

QString HistoryKey()
{
    return QString::fromUtf16(orv::ApplicationKeyPath);
}

} // namespace

CFolderField::CFolderField(const QString& history, const QString& name, const QString& tip)
    : m_history(history)
    , m_list(new QComboBox)
{
    QToolButton* browse = IconButton(u"folder2-open"_s, tip);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->setSpacing(Look::Step);
    row->addWidget(m_list, 1);
    row->addWidget(browse);
    setFocusProxy(m_list);
    m_list->setAccessibleName(name);
    m_list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon); // paths may be long
    orv::FillComboFromRegistryList(*m_list, HistoryKey(), m_history);
    NameEntries();
    connect(m_list, &QComboBox::activated, this, [this] {
        Set(Get());
        Q_EMIT Edited();
    });
    connect(browse, &QToolButton::clicked, this, &CFolderField::Browse);
}

// The name says more than the beginning of a long path.
void CFolderField::NameEntries()
{
    for (int i = 0; i < m_list->count(); ++i) {
        const QString path = m_list->itemData(i).isValid() ? m_list->itemData(i).toString() : m_list->itemText(i);
        const QString name = orv::GetFileNamePart(path);
        m_list->setItemData(i, path);
        m_list->setItemText(i, orv::ToDisplayName(name.isEmpty() ? path : name));
        m_list->setItemData(i, orv::ToDisplayName(path), Qt::ToolTipRole);
    }
    m_list->setToolTip(orv::ToDisplayName(Get()));
}

void CFolderField::Set(const QString& path)
{
    if (path.isEmpty())
        return m_list->setCurrentIndex(-1);
    const QSignalBlocker quiet(m_list);
    orv::SaveComboHistoryToRegistry(*m_list, path, HistoryKey(), m_history, {.mostEntries = 10, .mostBytes = 8192});
    NameEntries();
}

QString CFolderField::Get() const
{
    return m_list->currentData().toString();
}

void CFolderField::Browse()
{
    const QString start = Get().isEmpty() ? orv::GetKnownFolder(orv::KnownFolder::Home) : Get();
    const QString chosen
        = orv::BrowseForFolderDialog(window(), start, orv::Str(618, "Choose the folder for the imported files"));
    if (chosen.isEmpty())
        return;
    Set(chosen);
    Q_EMIT Edited();
}
