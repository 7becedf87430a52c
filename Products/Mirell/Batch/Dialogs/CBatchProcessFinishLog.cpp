#include "Products/Mirell/Batch/Dialogs/CBatchProcessFinishLog.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QAbstractTableModel>
#include <QCheckBox>
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QTreeView>
#include <QVBoxLayout>

#include <numeric>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

orv::RegKey SizesKey()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + uR"(\BatchErrorSizes)"_s};
}

QString TextOf(BatchLogLine::Result result)
{
    switch (result) {
    case BatchLogLine::Result::Done:
        return Str(32958, "Done");
    case BatchLogLine::Result::Notice:
        return Str(133003, "Note");
    case BatchLogLine::Result::Skipped:
        return Str(133004, "Skipped");
    case BatchLogLine::Result::Failed:
        return Str(32959, "Failed");
    }
    return {};
}

QStringList Titles()
{
    return {Str(21040, "File"), Str(21039, "Result"), Str(21042, "Details"), Str(21041, "Step"), Str(32956, "New file"),
        Str(21038, "Time")};
}

QStringList Cells(const BatchLogLine& line, bool withPaths)
{
    const auto name
        = [&](const QString& path) { return orv::ToDisplayName(withPaths ? path : orv::GetFileNamePart(path)); };
    return {name(line.source), TextOf(line.result), line.message, line.step, name(line.output),
        line.time.toString(withPaths ? u"yyyy-MM-dd HH:mm:ss"_s : u"HH:mm:ss"_s)};
}

QString Quoted(QString cell)
{
    // A table program would take a cell that begins so for a formula.
    if (!cell.isEmpty() && u"=+-@\t\r"_s.contains(cell[0]))
        cell.prepend(u'\'');
    return cell.contains(u',') || cell.contains(u'"') || cell.contains(u'\n') || cell.contains(u'\r')
        ? u'"' + cell.replace(u'"', u"\"\""_s) + u'"'
        : cell;
}

// The log of fifty thousand files opens as fast as that of one.
class CLogModel final : public QAbstractTableModel {
public:
    CLogModel(const std::vector<BatchLogLine>& log, QObject* parent)
        : QAbstractTableModel(parent)
        , m_log(log)
        , m_order(log.size())
    {
        std::iota(m_order.begin(), m_order.end(), 0);
        // One failure among thousands must be seen.
        std::ranges::stable_sort(m_order, std::greater(), [&](size_t line) { return m_log[line].result; });
    }

    [[nodiscard]] int rowCount(const QModelIndex& parent) const override
    {
        return parent.isValid() ? 0 : int(m_order.size());
    }
    [[nodiscard]] int columnCount(const QModelIndex&) const override { return int(m_titles.size()); }
    [[nodiscard]] QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        return role == Qt::DisplayRole && orientation == Qt::Horizontal ? m_titles.value(section) : QVariant();
    }
    [[nodiscard]] QVariant data(const QModelIndex& index, int role) const override
    {
        if (role != Qt::DisplayRole && role != Qt::ToolTipRole)
            return {};
        return Cells(m_log[m_order[size_t(index.row())]], role == Qt::ToolTipRole).value(index.column());
    }
    void sort(int column, Qt::SortOrder order) override
    {
        if (column < 0)
            return;
        std::vector<std::pair<QString, size_t>> keys;
        for (const size_t line : m_order)
            keys.emplace_back(Cells(m_log[line], false).value(column), line);
        Q_EMIT layoutAboutToBeChanged();
        std::ranges::stable_sort(keys, [order](const auto& a, const auto& b) {
            const int difference = orv::CompareNamesLogically(a.first, b.first);
            return order == Qt::AscendingOrder ? difference < 0 : difference > 0;
        });
        std::ranges::transform(keys, m_order.begin(), &std::pair<QString, size_t>::second);
        Q_EMIT layoutChanged();
    }

private:
    const std::vector<BatchLogLine>& m_log;
    std::vector<size_t> m_order;
    const QStringList m_titles = Titles();
};

} // namespace

CBatchProcessFinishLog::CBatchProcessFinishLog(
    QWidget* owner, const std::vector<BatchLogLine>& log, const QString& title)
    : CMirellDialog(owner, title.isEmpty() ? Str(21037, "Log") : title, 860)
    , m_log(log)
    , m_placeValue(u"BatchFileResultsModalDlg_"_s + windowTitle())
{
    auto* list = new QTreeView;
    m_columns = list->header();
    list->setAccessibleName(windowTitle());
    list->setModel(new CLogModel(m_log, list));
    list->setRootIsDecorated(false);
    list->setAllColumnsShowFocus(true);
    list->setUniformRowHeights(true);
    list->setMinimumHeight(320);
    list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    list->header()->setSortIndicator(-1, Qt::AscendingOrder); // problems first, until a title is clicked
    list->setSortingEnabled(true);
    constexpr std::array widths{180, 70, 280, 110, 130, 70};
    for (int column = 0; column < int(widths.size()); ++column)
        list->header()->resizeSection(column, widths[size_t(column)]);
    // The reasons get whatever room there is, also that of columns that would be empty.
    constexpr int Result = 1, Details = 2, Step = 3, NewFile = 4, Time = 5;
    list->header()->setStretchLastSection(false);
    list->header()->setSectionResizeMode(Details, QHeaderView::Stretch);
    for (const int column : {Result, Step, Time}) // short words, of which none may be cut off
        list->resizeColumnToContents(column);
    for (int column = 0; column < m_columns->count(); ++column) {
        if (const int width = SizesKey().GetString(GetWidthValue(column), {}).toInt(); width > 0)
            m_columns->resizeSection(column, width);
        m_widths.push_back(m_columns->sectionSize(column));
    }
    list->setColumnHidden(Step, std::ranges::all_of(m_log, &QString::isEmpty, &BatchLogLine::step));
    list->setColumnHidden(NewFile, std::ranges::all_of(m_log, &QString::isEmpty, &BatchLogLine::output));
    Body()->addWidget(list, 1);

    // Most reasons are longer than their column: that of the current line stands whole below.
    QLabel* reason = Note({});
    reason->setTextFormat(Qt::PlainText); // names may look like markup
    reason->setAlignment(Qt::AlignTop | Qt::AlignLeft);
    reason->setMinimumHeight(2 * reason->fontMetrics().lineSpacing());
    const auto show
        = [list, reason] { reason->setText(list->currentIndex().siblingAtColumn(Details).data().toString()); };
    connect(list->selectionModel(), &QItemSelectionModel::currentChanged, reason, show);
    connect(list->model(), &QAbstractItemModel::layoutChanged, reason, show);
    list->setCurrentIndex(list->model()->index(0, 0));
    Body()->addWidget(reason);

    QPushButton* save = PushButton(Str(133005, "Save log…"));
    QPushButton* close = PushButton(Str(59006, "Close"), ButtonKind::Default);
    connect(save, &QPushButton::clicked, this, &CBatchProcessFinishLog::Save);
    connect(close, &QPushButton::clicked, this, &QDialog::accept);
    SetButtons({save, nullptr, close});
    RestoreDialogPlace(*this, SizesKey(), m_placeValue);
}

QString CBatchProcessFinishLog::GetWidthValue(int column) const
{
    return m_placeValue + Titles()[column];
}

void CBatchProcessFinishLog::done(int result)
{
    StoreSizes();
    CMirellDialog::done(result);
}

void CBatchProcessFinishLog::StoreSizes() const
{
    const orv::CRegistryTransaction together;
    const orv::RegKey key = SizesKey();
    StoreDialogPlace(*this, key, m_placeValue);
    for (int column = 0; column < m_columns->count(); ++column) {
        const int width = m_columns->sectionSize(column);
        if (width != m_widths[size_t(column)] && !m_columns->isSectionHidden(column)
            && m_columns->sectionResizeMode(column) != QHeaderView::Stretch) // the others go on following their texts
            key.SetString(GetWidthValue(column), QString::number(width));
    }
}

void CBatchProcessFinishLog::OfferToHide(bool isHidden, std::function<void(bool isHidden)> remember)
{
    auto* hide = new QCheckBox(Str(133006, "Show this only when there were problems"));
    hide->setChecked(isHidden);
    Body()->addWidget(hide);
    connect(this, &QDialog::finished, hide, [hide, isHidden, remember = std::move(remember)] {
        if (hide->isChecked() != isHidden) // else the window would wait for the disk each time
            remember(hide->isChecked());
    });
}

QString CBatchProcessFinishLog::ToCsv(const std::vector<BatchLogLine>& log)
{
    QString text = Titles().join(u',') + u"\r\n"_s;
    for (const BatchLogLine& line : log) {
        QStringList cells = Cells(line, true);
        std::ranges::transform(cells, cells.begin(), Quoted);
        text += cells.join(u',') + u"\r\n"_s;
    }
    return text;
}

void CBatchProcessFinishLog::Save()
{
    const QString path = orv::BrowseForNewFile(this,
        {.title = Str(133007, "Save log"),
            .kinds = Str(133008, "Tables (*.csv);;All files (*)"),
            .name = Str(21044, "batch-log.csv"),
            .extension = u"csv"_s});
    if (path.isEmpty())
        return;
    if (const auto saved = orv::ReplaceFile(path, ToCsv(m_log).toUtf8()); !saved)
        MirellMessageBox(this,
            Str(133009,
                "“%1” couldn't be saved. Check that there is enough space and that you may write to the folder.")
                .arg(orv::ToDisplayName(orv::GetFileNamePart(path))),
            MessageButtons::Ok, MessageIcon::Error);
}
