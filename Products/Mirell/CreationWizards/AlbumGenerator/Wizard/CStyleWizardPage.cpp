#include "Products/Mirell/CreationWizards/AlbumGenerator/Wizard/CStyleWizardPage.h"

#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QImageReader>
#include <QLabel>
#include <QListWidget>
#include <QPainter>
#include <QPushButton>

using namespace orv;
using namespace Qt::StringLiterals;

// What an album in the style looks like, as large as there is room.
class CStyleWizardPage::CStylePicture : public QWidget {
public:
    void Show(const QPixmap& picture, const QString& name)
    {
        m_picture = picture;
        setAccessibleName(name);
        update();
    }

protected:
    void paintEvent(QPaintEvent* /*event*/) override
    {
        if (m_picture.isNull())
            return;
        QPainter painter(this);
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        const QSize size
            = m_picture.size().scaled(this->size() * devicePixelRatio(), Qt::KeepAspectRatio) / devicePixelRatio();
        const QRect place({(width() - size.width()) / 2, 0}, size);
        painter.drawPixmap(place, m_picture);
        Look::Box(painter, place, {}, Look::Line(), 0);
    }

private:
    QPixmap m_picture;
};

namespace {

constexpr QSize IconSize(84, 56);

// To fill the size, when there is one: the decoder makes it smaller much faster than anybody else.
QPixmap ReadPreview(const album::CStyle& style, QSize filled = {})
{
    QImageReader reader(QString::fromStdString(ToFileBytes(PathCombine(style.path, style.previewPath))));
    if (!filled.isEmpty())
        reader.setScaledSize(reader.size().scaled(filled, Qt::KeepAspectRatioByExpanding));
    return QPixmap::fromImageReader(&reader);
}

} // namespace

CStyleWizardPage::CStyleWizardPage(CAlbumGeneratorController& controller)
    : CAlbumGeneratorPropertyPage(Str(266240, "Style"), controller)
    , m_styles(new QListWidget)
    , m_picture(new CStylePicture)
    , m_label(new QLabel)
    , m_names(new QComboBox)
    , m_load(PushButton(Str(266241, "Load")))
    , m_delete(PushButton(Str(266242, "Delete")))
{
    m_styles->setAccessibleName(Str(2129, "Choose a style"));
    m_styles->setIconSize(IconSize);
    FixTextWidth(m_styles, 236);
    m_styles->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    for (const album::CStyle& style : controller.GetStyles()) {
        const QSize size = IconSize * devicePixelRatio();
        QPixmap icon = ReadPreview(style, size).copy(QRect({}, size));
        icon.setDevicePixelRatio(devicePixelRatio());
        auto* const item = new QListWidgetItem(icon, style.name, m_styles);
        item->setSizeHint({0, IconSize.height() + 16});
    }
    m_label->setTextFormat(Qt::PlainText);
    m_names->setAccessibleName(Str(266243, "Saved settings"));
    m_names->setMinimumWidth(180);
    auto* const defaults = PushButton(Str(266244, "Defaults"));

    auto* const saved = new QHBoxLayout;
    saved->setSpacing(Look::RowGap);
    saved->addWidget(m_names, 1);
    saved->addWidget(m_load);
    saved->addWidget(m_delete);
    saved->addWidget(defaults);
    auto* const right = new QVBoxLayout;
    right->setSpacing(Look::RowGap);
    right->addWidget(m_picture, 1);
    right->addWidget(m_label);
    right->addLayout(saved);
    auto* const columns = new QHBoxLayout;
    columns->setSpacing(Look::DialogMargin);
    columns->addWidget(m_styles);
    columns->addLayout(right, 1);
    Body()->addLayout(columns, 1);

    connect(m_styles, &QListWidget::currentRowChanged, this, &CStyleWizardPage::OnStyleSelected);
    connect(m_load, &QPushButton::clicked, this, &CStyleWizardPage::Load);
    connect(m_delete, &QPushButton::clicked, this, &CStyleWizardPage::Delete);
    connect(defaults, &QPushButton::clicked, this, [this] {
        m_controller.ResetSettings(CAlbumGeneratorController::Begin::WithDefaults);
        MirellMessageBox(this, Str(10940, "The default settings of this style have been restored."), MessageButtons::Ok,
            MessageIcon::Information);
    });
}

void CStyleWizardPage::ShowSettings()
{
    m_styles->setCurrentRow(m_controller.GetStyleIndex());
    UpdateStyleControls();
}

bool CStyleWizardPage::SaveToSettings()
{
    return true;
}

void CStyleWizardPage::OnStyleSelected(int index)
{
    m_controller.SelectStyle(index);
    UpdateStyleControls();
}

void CStyleWizardPage::UpdateStyleControls()
{
    const album::CStyle& style = m_controller.GetStyle();
    m_picture->Show(ReadPreview(style), style.name);
    m_names->clear();
    m_names->addItems(style.settingsNames);
    m_names->setCurrentIndex(
        std::max<int>(m_names->findText(m_controller.GetSettingsName(), Qt::MatchExactly | Qt::MatchCaseSensitive), 0));
    const bool hasNames = m_names->count() > 0;
    for (QWidget* const control : std::initializer_list<QWidget*>{m_names, m_load, m_delete})
        control->setEnabled(hasNames);
    m_label->setText((hasNames ? Str(2128, "Saved settings for") : Str(2127, "There are no saved settings for"))
        + u" “%1”"_s.arg(style.name));
}

void CStyleWizardPage::Load()
{
    const Result<> loaded = m_controller.LoadSettings(m_names->currentText());
    if (loaded)
        MirellMessageBox(
            this, Str(10941, "The settings have been loaded."), MessageButtons::Ok, MessageIcon::Information);
    else
        MirellMessageBox(this, QString::fromStdString(loaded.error().message));
}

void CStyleWizardPage::Delete()
{
    const int index = m_names->currentIndex();
    if (!m_controller.DeleteSettings(m_names->currentText())) {
        MirellMessageBox(this, Str(10663, "The settings couldn't be deleted."), MessageButtons::Ok, MessageIcon::Error);
        return;
    }
    UpdateStyleControls();
    m_names->setCurrentIndex(std::min(std::max(index - 1, 0), m_names->count() - 1));
}
