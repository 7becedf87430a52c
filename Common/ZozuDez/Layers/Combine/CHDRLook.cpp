#include "Common/ZozuDez/Layers/Combine/CHDRLook.h"

#include "Common/PImage/Scaling.h"
#include "Common/PImage/ToQImage.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/FitPixmap.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QComboBox>
#include <QLabel>
#include <QVBoxLayout>

namespace orv {

namespace {

constexpr QSize PreviewSize(440, 280);

CDIBPtr Styled(const CDIBPtr& merged, const std::optional<LayerFusion::ToneStyle>& style, const Progress& progress)
{
    const CDIBPtr styled = merged && style ? style->apply(merged, progress) : CDIBPtr();
    return styled ? styled : merged;
}

CDIBPtr MergeReduced(LayerFusion::Images images, bool aligns, const LayerFusion& fusion, const Progress& progress)
{
    const QSize whole = images.front()->GetSize();
    const QSize size = whole.scaled(PreviewSize * 2, Qt::KeepAspectRatio).boundedTo(whole).expandedTo({1, 1});
    for (CDIBPtr& image : images)
        if (!(image = IP_Resize(image, size, ResizeKind::Average, progress)))
            return {};
    if (aligns)
        images = fusion.alignExposures(images, progress);
    return images.size() < 2 ? CDIBPtr() : fusion.blendExposures(images, progress);
}

} // namespace

CHDRLook::CHDRLook(LayerFusion fusion, QString refusal)
    : m_fusion(std::move(fusion))
    , m_refusal(std::move(refusal))
    , m_styles(new QComboBox(this))
    , m_preview(new QLabel)
{
    for (const LayerFusion::ToneStyle& style : m_fusion.toneStyles)
        m_styles->addItem(style.name);
    m_styles->setCurrentIndex(std::max(m_styles->findText(Str(41082, "Natural"), Qt::MatchStartsWith), 0));
    m_preview->setAccessibleName(Str(28036, "Preview"));
    m_preview->setAlignment(Qt::AlignCenter);
    m_preview->setMinimumSize(PreviewSize);
    m_preview->setAutoFillBackground(true);
    m_preview->setBackgroundRole(QPalette::Midlight);

    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->addWidget(m_preview);
    if (m_fusion.toneStyles.empty()) {
        m_styles->hide();
    } else {
        auto* const form = new CFormPage(100);
        form->AddRow(Str(146053, "Style"), m_styles);
        column->addWidget(form);
    }
    connect(m_styles, &QComboBox::currentIndexChanged, this, &CHDRLook::Update);
}

std::optional<LayerFusion::ToneStyle> CHDRLook::GetStyle() const
{
    return m_styles->currentIndex() < 0 ? std::nullopt
                                        : std::optional(m_fusion.toneStyles[size_t(m_styles->currentIndex())]);
}

void CHDRLook::Show(const LayerFusion::Images& pictures, bool aligns)
{
    m_wanted = {pictures, aligns, {}};
    if (const auto known = std::ranges::find_if(m_known, [&](const Merge& one) { return one.IsOf(m_wanted); });
        known != m_known.end())
        m_wanted = *known;
    Update();
}

void CHDRLook::Update()
{
    const int count = ++m_count;
    m_preview->clear();
    if (m_wanted.pictures.size() < 2)
        return m_runner.Cancel();
    m_preview->setText(Str(32968, "Merging the pictures…"));
    m_runner.Run([this, count, merge = m_wanted, style = GetStyle()](const std::stop_token& stop) mutable {
        const Progress goesOn = [&](int, int) { return !stop.stop_requested(); };
        if (!merge.merged)
            merge.merged = MergeReduced(merge.pictures, merge.aligns, m_fusion, goesOn);
        QMetaObject::invokeMethod(this, [this, count, merge, styled = ToQImage(Styled(merge.merged, style, goesOn))] {
            if (count == m_count)
                ShowResult(merge, styled);
        });
    });
}

void CHDRLook::ShowResult(const Merge& merge, const QImage& styled)
{
    if (!m_wanted.merged && merge.merged)
        m_known.push_back(m_wanted = merge);
    if (styled.isNull())
        return m_preview->setText(m_refusal);
    m_preview->setPixmap(FitPixmap(styled, PreviewSize, *this));
}

} // namespace orv
