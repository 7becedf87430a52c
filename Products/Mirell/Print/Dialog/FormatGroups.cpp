// Which format the pages have, and the sizes and layouts to choose from.
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Print/Dialog/CPrintForm.h"
#include "Products/Mirell/Print/Dialog/PrintGroups.h"
#include "Products/Mirell/Print/Pages/CLayout.h"

#include <QComboBox>
#include <QListWidget>
#include <QPainter>
#include <QPushButton>
#include <QRadioButton>
#include <QSignalBlocker>
#include <QToolButton>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr double s_millimetresInInch = 25.4;

CPropsGroup* MakeGroup(const QString& title, QWidget* content)
{
    auto* group = new CPropsGroup(title, CPropsGroup::Style::Panel);
    group->Body()->addWidget(content);
    return group;
}

// ---- sizes of one picture a page

struct PageFormat {
    int size;             // FullPageSettings::Size
    double height, width; // inches; 0 where the picture or the page decides
};

std::vector<PageFormat> ListFormats(const QString& own)
{
    std::vector<PageFormat> formats{{FullPageSettings::ActualSize, 0, 0}, {FullPageSettings::Small, 3.5, 5},
        {FullPageSettings::Postcard, 4, 6}, {FullPageSettings::Medium, 5, 7}, {FullPageSettings::Large, 10, 8},
        {FullPageSettings::FitPage, 0, 0}};
    for (const QString& text : own.split(u'|', Qt::SkipEmptyParts)) {
        const double height = text.section(u' ', 0, 0).toDouble(), width = text.section(u' ', 1, 1).toDouble();
        if (height > 0 && width > 0)
            formats.push_back({FullPageSettings::OwnSize, height, width});
    }
    return formats;
}

QString ToText(const PageFormat& format, bool isMetric)
{
    if (format.size == FullPageSettings::ActualSize)
        return Str(13329, "Actual size");
    if (format.size == FullPageSettings::FitPage)
        return Str(13330, "Fit to page");
    const QLocale locale;
    const auto number = [&](double value, int decimals) {
        QString text = locale.toString(value, 'f', decimals);
        while (decimals > 0 && text.endsWith(u'0'))
            text.chop(1);
        return text.endsWith(locale.decimalPoint()) ? text.chopped(1) : text;
    };
    const int decimals = format.size == FullPageSettings::OwnSize ? 1 : 0; // the others are 152 mm by their names
    return isMetric ? Str(167002, "%1 × %2 mm")
                          .arg(number(format.width * s_millimetresInInch, decimals),
                              number(format.height * s_millimetresInInch, decimals))
                    : Str(167003, "%1 × %2 in").arg(number(format.width, 2), number(format.height, 2));
}

// Asks for a size of the person's own, in inches or millimetres. The answer is in inches.
std::optional<QSizeF> AskForSize(QWidget* owner, bool isMetric)
{
    constexpr double Longest = 120;
    CMirellDialog dialog(owner, Str(167004, "Own size"), 340);
    auto* form = new CFormPage(90);
    auto *width = new CMirellNumericEdit({}), *height = new CMirellNumericEdit({});
    auto* units = new QComboBox;
    units->addItems({Str(13358, "inches"), Str(13360, "mm")});
    units->setCurrentIndex(isMetric);
    form->AddRow(Str(129053, "Width"), width);
    form->AddRow(Str(26842, "Height"), height);
    form->AddRow(Str(167124, "Unit"), units);
    dialog.Body()->addWidget(form);
    dialog.SetAction(Str(167005, "Add"));

    const auto factor = [units] { return units->currentIndex() == 1 ? s_millimetresInInch : 1; };
    double across = (isMetric ? 100 : 4) / factor(), down = across; // kept in inches: changing the unit rounds nothing
    const auto show = [&] {
        for (const auto& [edit, length] : {std::pair(width, across), std::pair(height, down)}) {
            edit->SetRules({.least = factor() / 10,
                .greatest = Longest * factor(),
                .decimals = factor() == 1 ? 2 : 1,
                .explainsRange = true});
            edit->SetValue(length * factor());
        }
    };
    show();
    QObject::connect(units, &QComboBox::activated, &dialog, show);
    QObject::connect(
        width, &CMirellNumericEdit::ValueChanged, &dialog, [&](double value) { across = value / factor(); });
    QObject::connect(
        height, &CMirellNumericEdit::ValueChanged, &dialog, [&](double value) { down = value / factor(); });
    if (dialog.exec() != QDialog::Accepted)
        return {};
    return QSizeF(across, down);
}

class CFullPageFormatDlg final : public QWidget {
public:
    explicit CFullPageFormatDlg(CPrintSession& session)
        : m_session(session)
        , m_list(new QListWidget)
        , m_delete(IconButton(u"trash3"_s, Str(167006, "Remove this size")))
    {
        auto* rows = new QVBoxLayout(this);
        rows->setContentsMargins({});
        rows->setSpacing(Look::Step);
        m_list->setAccessibleName(Str(167007, "Size"));
        m_list->setMinimumHeight(8 * Look::RowHeight);
        rows->addWidget(m_list);
        QToolButton* add = IconButton(u"plus-lg"_s, Str(167008, "Add a size of your own"));
        auto* buttons = new QHBoxLayout;
        buttons->addStretch();
        buttons->addWidget(add);
        buttons->addWidget(m_delete);
        rows->addLayout(buttons);

        Fill();
        const FullPageSettings& page = session.setup.page;
        const int last = page.lastFormat;
        m_list->setCurrentRow(last >= 0 && last < m_list->count() ? last : int(FullPageSettings::FitPage) - 1);
        Choose(m_list->currentRow());
        connect(m_list, &QListWidget::currentRowChanged, this, [this](int row) {
            if (row >= 0) {
                Choose(row);
                m_session.Touch();
            }
        });
        connect(add, &QToolButton::clicked, this, [this] { Add(); });
        connect(m_delete, &QToolButton::clicked, this, [this] { Delete(); });
        connect(&session, &CPrintSession::Changed, this, [this] { // Reset
            if (m_session.setup.page.lastFormat < 0) {
                const QSignalBlocker quiet(m_list);
                Fill();
                m_list->setCurrentRow(int(FullPageSettings::FitPage) - 1);
                Choose(m_list->currentRow());
            }
        });
    }

private:
    void Fill()
    {
        m_formats = ListFormats(m_session.setup.page.ownFormats);
        m_list->clear();
        for (const PageFormat& format : m_formats)
            m_list->addItem(ToText(format, m_session.isMetric));
    }
    void Choose(int row)
    {
        const PageFormat& format = m_formats[size_t(row)];
        FullPageSettings& page = m_session.setup.page;
        page.size = format.size;
        page.ownWidth = format.width;
        page.ownHeight = format.height;
        page.lastFormat = row;
        m_delete->setEnabled(format.size == FullPageSettings::OwnSize);
    }
    void Add()
    {
        const auto size = AskForSize(window(), m_session.isMetric);
        if (!size)
            return;
        constexpr double Same = 0.005;
        for (const PageFormat& known : m_formats)
            if (std::abs(known.width - size->width()) < Same && std::abs(known.height - size->height()) < Same)
                return void(MirellMessageBox(window(), Str(13362, "This format is already in the list."),
                    MessageButtons::Ok, MessageIcon::Information, {.title = Str(13354, "Print")}));
        m_formats.push_back({FullPageSettings::OwnSize, size->height(), size->width()});
        m_list->addItem(ToText(m_formats.back(), m_session.isMetric));
        Store();
        m_list->setCurrentRow(m_list->count() - 1);
    }
    void Delete()
    {
        const int row = m_list->currentRow();
        m_formats.erase(m_formats.begin() + row);
        Store();
        {
            const QSignalBlocker quiet(m_list);
            delete m_list->takeItem(row);
        }
        const int next = std::min(row, m_list->count() - 1);
        m_list->setCurrentRow(next);
        Choose(next);
        m_session.Touch();
    }
    void Store()
    {
        QStringList own;
        for (const PageFormat& format : m_formats)
            if (format.size == FullPageSettings::OwnSize)
                own.append(QString::number(format.height, 'f', 6) + u' ' + QString::number(format.width, 'f', 6));
        m_session.setup.page.ownFormats = own.join(u'|');
    }

    CPrintSession& m_session;
    QListWidget* m_list;
    QToolButton* m_delete;
    std::vector<PageFormat> m_formats;
};

// ---- layouts

QIcon DrawLayout(int id, const QPalette& palette)
{
    constexpr QSize Size(36, 48);
    constexpr QSize Paper(2100, 2970), Inside(2000, 2870); // A4 and what its margins leave, in tenths of a millimetre
    constexpr double Scale = 46.0 / Paper.height();
    QPixmap pixmap(Size * 2);
    pixmap.setDevicePixelRatio(2);
    pixmap.fill(Qt::transparent);
    QPainter painter(&pixmap);
    painter.setPen(palette.color(QPalette::PlaceholderText));
    painter.setBrush(Qt::white);
    painter.drawRect(QRectF(1.5, 0.5, Paper.width() * Scale, Paper.height() * Scale));
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0x8FB3CF));
    const CLayout& layout = *FindLayout(id);
    const QSize extent = layout.CoversPage() ? Inside : layout.extent;
    const QPointF corner(
        1.5 + (Paper.width() - extent.width()) * Scale / 2, 0.5 + (Paper.height() - extent.height()) * Scale / 2);
    for (const QRect& cell : layout.upright) {
        const QRect place = layout.CoversPage() ? QRect({0, id == CLayout::WholePicture ? 700 : 0},
                                QSize(Inside.width(), id == CLayout::WholePicture ? 1450 : Inside.height()))
                                                : cell;
        painter.drawRect(QRectF(corner + QPointF(place.topLeft()) * Scale, QSizeF(place.size()) * Scale));
    }
    return pixmap;
}

class CLayoutList final : public QListWidget {
public:
    explicit CLayoutList(CPrintSession& session)
        : m_session(session)
    {
        setAccessibleName(Str(167009, "Layout"));
        setIconSize({36, 48});
        setMinimumHeight(380);
        setWordWrap(true);
        Fill();
        connect(&session, &CPrintSession::Changed, this, [this] {
            if (m_session.setup.paper != m_paper)
                Fill();
        });
        connect(this, &QListWidget::currentItemChanged, this, [this](const QListWidgetItem* item) {
            const int layout = item ? item->data(Qt::UserRole).toInt() : m_session.setup.layout;
            if (std::exchange(m_session.setup.layout, layout) == layout)
                return;
            m_session.setup.page.lastLayout = layout;
            m_session.Touch();
        });
    }

private:
    // The chosen layout is remembered also while the paper is too small for it.
    void Fill()
    {
        constexpr double TenthsInInch = 254;
        const QSignalBlocker quiet(this);
        clear();
        m_paper = m_session.setup.paper;
        const int chosen = m_session.setup.page.lastLayout;
        QListWidgetItem *first = nullptr, *wanted = nullptr;
        for (const LayoutLine& line : ListLayouts((m_paper * TenthsInInch).toSize(), m_session.isMetric)) {
            auto* item = new QListWidgetItem(line.note.isEmpty() ? line.name : line.name + u'\n' + line.note, this);
            item->setData(Qt::UserRole, line.layout);
            if (line.layout == 0) {
                item->setFlags(Qt::NoItemFlags);
                item->setFont(Look::Strong());
                continue;
            }
            item->setIcon(DrawLayout(line.layout, palette()));
            first = first ? first : item;
            if (line.layout == chosen)
                wanted = item;
        }
        setCurrentItem(wanted ? wanted : first);
        m_session.setup.layout = currentItem()->data(Qt::UserRole).toInt();
    }

    CPrintSession& m_session;
    QSizeF m_paper;
};

} // namespace

void ShowGroupWhen(
    CPrintSession& session, CPropsGroup* group, const std::function<bool(const PrintSetup& setup)>& condition)
{
    const auto show = [&session, group, condition] { group->setVisible(condition(session.setup)); };
    group->connect(&session, &CPrintSession::Changed, group, show);
    show();
}

CPropsGroup* MakeFormatGroup(CPrintSession& session)
{
    auto* form = new CPrintForm(session);
    for (const auto& [format, text] : {std::pair(PrintFormat::FullPage, Str(167010, "One picture a page")),
             std::pair(PrintFormat::PrintContactSheet, Str(167011, "Contact sheet")),
             std::pair(PrintFormat::Layout, Str(167009, "Layout"))}) {
        auto* button = new QRadioButton(text);
        form->AddWide(button);
        form->Follow([&session, button, format = format] { button->setChecked(session.setup.format == format); });
        QObject::connect(button, &QRadioButton::clicked, &session, [&session, format = format] {
            session.setup.format = format;
            session.Touch();
        });
    }
    return MakeGroup(Str(167012, "Format"), form);
}

CPropsGroup* MakeSizeGroup(CPrintSession& session)
{
    CPropsGroup* group = MakeGroup(Str(167007, "Size"), new CFullPageFormatDlg(session));
    ShowGroupWhen(session, group, [](const PrintSetup& s) { return s.format == PrintFormat::FullPage; });
    return group;
}

CPropsGroup* MakeLayoutGroup(CPrintSession& session)
{
    auto* form = new CPrintForm(session);
    form->AddWide(new CLayoutList(session));
    form->AddNumber(Str(167013, "Of each picture"), {.least = 1, .greatest = 999, .value = 1},
        [](PrintSetup& s) -> int& { return s.layoutCopies; });
    CPropsGroup* group = MakeGroup(Str(167009, "Layout"), form);
    ShowGroupWhen(session, group, [](const PrintSetup& s) { return s.format == PrintFormat::Layout; });
    return group;
}
