#include "Common/LayerEngine/Text/CTextLayerSettings.h"

#include "Common/LayerEngine/Private/StoredValues.h"
#include "Common/LayerEngine/Text/CTextLayout.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr size_t MostUndoSteps = 100;

} // namespace

// Made when it is first needed, so that whoever only reads a file needs no fonts. Copies share it.
struct CTextLayerSettings::LazyLayout {
    std::mutex lock; // guards the layout until it is made
    std::optional<CTextLayout> layout;
};

CTextLayerSettings::CTextLayerSettings()
    : CTextLayerSettings(Str(8902, "Text"))
{
}

CTextLayerSettings::CTextLayerSettings(const QString& text, float fontSize)
{
    TextFormatProps format = CEditableTextLayout::GetPlainFormat();
    if (fontSize > 0)
        format.fontSize = fontSize * 0.86F;
    Changing().text.InsertTextAt(0, text, format);
    SetLayoutSize(GetLayoutSize());
    m_text.transform = QTransform::fromTranslate(m_text.layoutSize.width() / 2, m_text.layoutSize.height() / 2);
    m_lastSnapshot = m_text;
}

CTextLayerSettings::CTextLayerSettings(const CStringWithFormating& text)
    : m_lastSnapshot(text)
{
    ApplySnapshot(text);
}

CStringWithFormating& CTextLayerSettings::Changing()
{
    m_pLayout = std::make_shared<LazyLayout>();
    return m_text;
}

const CTextLayout& CTextLayerSettings::GetLayout() const
{
    const std::lock_guard guard(m_pLayout->lock);
    if (!m_pLayout->layout)
        m_pLayout->layout.emplace(m_text);
    return *m_pLayout->layout;
}

std::shared_ptr<CTextLayerSettings> CTextLayerSettings::Clone() const
{
    auto copy = std::make_shared<CTextLayerSettings>(m_text);
    copy->m_pLayout = m_pLayout;
    copy->m_isRenamed = m_isRenamed;
    copy->m_isHistoryFrozen = m_isHistoryFrozen;
    return copy;
}

bool CTextLayerSettings::IsEqual(const CTextLayerSettings& other) const
{
    return m_text == other.m_text && m_isRenamed == other.m_isRenamed;
}

QString CTextLayerSettings::GetDisplayText(int first, int end) const
{
    QString shown;
    for (const TextRangeProps& run : m_text.text.GetRuns())
        if (const int from = std::max(first, run.range.start), to = std::min(end, run.range.End()); from < to)
            shown += run.field ? run.field->value : GetText().mid(from, to - from);
    return shown;
}

QString CTextLayerSettings::GetSingleLineText() const
{
    static const QRegularExpression breaks(u"(?:\r\n)+|\n+|\r+|\t+"_s);
    return GetDisplayText().trimmed().replace(breaks, u" "_s);
}

void CTextLayerSettings::InsertText(int position, const QString& text, const std::optional<TextFormatProps>& format)
{
    Changing().text.InsertTextAt(position, text, !format && GetText().isEmpty() ? m_text.defaultFormat : format);
}

void CTextLayerSettings::InsertField(
    int position, const InlineField& field, const std::optional<TextFormatProps>& format)
{
    Changing().text.InsertFieldAt(position, field, !format && GetText().isEmpty() ? m_text.defaultFormat : format);
}

void CTextLayerSettings::DeleteText(int start, int count)
{
    const TextFormatProps first = GetFormatAt(0);
    Changing().text.RemoveTextAt(start, count);
    if (GetText().isEmpty()) // typing goes on as it looked
        m_text.defaultFormat = first;
}

void CTextLayerSettings::RefreshInlineFields(const std::function<QString(const QString& tag)>& valueOf)
{
    CEditableTextLayout refreshed = m_text.text;
    refreshed.ChangeRuns({0, INT32_MAX}, [&](TextRangeProps& run) {
        if (run.field)
            run.field->value = valueOf(run.field->tag);
    });
    if (refreshed == m_text.text)
        return;
    Changing().text = refreshed;
    FitBoxToText();
}

TextFormatProps CTextLayerSettings::GetFormatAt(int position) const
{
    const TextRangeProps* run = m_text.text.GetRunAt(position);
    return run ? run->format : m_text.defaultFormat;
}

void CTextLayerSettings::SetDefaultFormat(const TextFormatProps& format)
{
    Changing().defaultFormat = format;
}

void CTextLayerSettings::ChangeFormat(TextRange range, const std::function<void(TextFormatProps&)>& change)
{
    if (GetText().isEmpty())
        change(Changing().defaultFormat);
    else
        Changing().text.ChangeRuns(range, [&](TextRangeProps& run) { change(run.format); });
}

void CTextLayerSettings::SetFont(const QString& family, TextRange range, int weight, int stretch, FontStyle style)
{
    ChangeFormat(range, [&](TextFormatProps& format) {
        format.fontFamily = family;
        format.fontWeight = weight;
        format.fontStretch = stretch;
        format.fontStyle = style;
    });
}

void CTextLayerSettings::SetFontSize(float size, TextRange range)
{
    ChangeFormat(range, [&](TextFormatProps& format) { format.fontSize = size; });
}

void CTextLayerSettings::SetUnderline(bool underline, TextRange range)
{
    ChangeFormat(range, [&](TextFormatProps& format) { format.underline = underline; });
}

void CTextLayerSettings::SetColor(const QColor& color, TextRange range)
{
    ChangeFormat(range, [&](TextFormatProps& format) { format.color = color.toRgb(); });
}

void CTextLayerSettings::SetFakeBold(bool bold, TextRange range)
{
    ChangeFormat(range, [&](TextFormatProps& format) { format.fakeBold = bold; });
}

void CTextLayerSettings::SetFakeItalic(bool italic, TextRange range)
{
    ChangeFormat(range, [&](TextFormatProps& format) { format.fakeItalic = italic; });
}

void CTextLayerSettings::SetAlignment(TextAlignment alignment)
{
    Changing().alignment = alignment;
}

void CTextLayerSettings::SetRenderType(TextRenderType type)
{
    Changing().renderType = type;
}

QSizeF CTextLayerSettings::GetLayoutSize() const
{
    return GetLayout().GetMeasuredSize();
}

void CTextLayerSettings::SetLayoutSize(QSizeF size)
{
    Changing().layoutSize = size;
}

void CTextLayerSettings::FitBoxToText()
{
    if (m_text.renderType != TextRenderType::Scaling)
        return;
    const QSizeF size = GetLayoutSize(), growth = size - m_text.layoutSize;
    const bool isAtRight = (m_text.alignment == TextAlignment::Trailing) != m_text.isRightToLeft;
    const double sideways = m_text.alignment == TextAlignment::Center ? 0 : isAtRight ? -0.5 : 0.5;
    m_text.transform.translate(growth.width() * sideways, growth.height() / 2);
    SetLayoutSize(size);
}

void CTextLayerSettings::SetPathPoints(const QPolygonF& points)
{
    Changing().pathPoints = points;
}

void CTextLayerSettings::ScaleFontSizes(double factor)
{
    if (factor > 0 && std::isfinite(factor))
        ChangeFormat({0, INT32_MAX}, [&](TextFormatProps& format) { format.fontSize *= float(factor); });
}

void CTextLayerSettings::TakeScaleIntoFonts()
{
    const QTransform place = m_text.transform;
    const double scale = std::hypot(place.m21(), place.m22());
    if (m_text.renderType != TextRenderType::Scaling || scale <= 0 || std::abs(scale - 1) <= 1e-6)
        return;
    ScaleFontSizes(scale);
    SetLayoutSize(GetLayoutSize());
    SetTransform(QTransform::fromScale(1 / scale, 1 / scale) * place);
}

void CTextLayerSettings::Resize(QSize oldImage, QSize newImage)
{
    if (oldImage.isEmpty() || newImage.isEmpty())
        return;
    const double scaleX = double(newImage.width()) / oldImage.width(),
                 scaleY = double(newImage.height()) / oldImage.height();
    const QTransform& old = m_text.transform;
    ScaleFontSizes(scaleY);
    m_text.tabStop *= float(scaleY);
    m_text.transform = {old.m11(), old.m12(), old.m21(), old.m22(), old.dx() * scaleX, old.dy() * scaleY};
    m_text.pathPoints = QTransform::fromScale(scaleX, scaleY).map(m_text.pathPoints);
    SetLayoutSize({m_text.layoutSize.width() * scaleX, m_text.layoutSize.height() * scaleY});
}

std::optional<int> CTextLayerSettings::HitTestPoint(QPointF point) const
{
    const QPointF own = m_text.transform.inverted().map(point);
    if (!m_text.transform.isInvertible() || !GetLayout().IsOnText(own))
        return {};
    return GetLayout().GetNearestPosition(own);
}

QRectF CTextLayerSettings::GetBounds() const
{
    return m_text.transform.mapRect(GetLayout().GetInkBounds());
}

CDIBPtr CTextLayerSettings::RenderLayerText(double scale, const QRect& region) const
{
    QImage image(region.size(), QImage::Format_ARGB32_Premultiplied);
    if (image.isNull())
        return {};
    image.fill(0);
    QPainter painter(&image);
    painter.setTransform(m_text.transform * QTransform(scale, 0, 0, scale, -region.x(), -region.y()));
    GetLayout().Draw(painter);
    painter.end();
    return FromQImage(image);
}

CStringWithFormating CTextLayerSettings::MakeSnapshot(int caret) const
{
    CStringWithFormating snapshot = m_text;
    snapshot.caret = caret;
    return snapshot;
}

void CTextLayerSettings::ApplySnapshot(const CStringWithFormating& snapshot)
{
    Changing() = snapshot;
    m_text.caret = 0;
}

void CTextLayerSettings::PushUndoState(int caret)
{
    if (GetText().isEmpty() && !m_undo.empty() && m_undo.back().text.GetLength() == 0)
        return;
    m_undo.push_back(m_lastSnapshot = MakeSnapshot(caret));
    while (m_undo.size() > MostUndoSteps)
        m_undo.pop_front();
    m_redo.clear();
}

bool CTextLayerSettings::Undo(int& caret)
{
    // From one empty text to another nothing would be seen to happen.
    const auto changesNothing = [&] { return GetText().isEmpty() && m_undo.back().text.GetLength() == 0; };
    while (m_undo.size() > 1 && changesNothing())
        m_undo.pop_back();
    if (m_undo.empty() || changesNothing())
        return false;
    m_redo.push_back(m_lastSnapshot = MakeSnapshot(std::exchange(caret, m_undo.back().caret)));
    ApplySnapshot(m_undo.back());
    m_undo.pop_back();
    return true;
}

bool CTextLayerSettings::Redo(int& caret)
{
    if (m_redo.empty())
        return false;
    m_undo.push_back(m_lastSnapshot = MakeSnapshot(std::exchange(caret, m_redo.back().caret)));
    ApplySnapshot(m_redo.back());
    m_redo.pop_back();
    return true;
}

void CTextLayerSettings::ClearHistory()
{
    m_undo.clear();
    m_redo.clear();
    if (!m_isHistoryFrozen)
        m_lastSnapshot = m_text;
}

void CTextLayerSettings::SetHistoryFrozen(bool frozen)
{
    if (!std::exchange(m_isHistoryFrozen, frozen) && frozen)
        PushUndoState(0);
}

CXMLNode* CTextLayerSettings::Save(CXMLNode* parent) const
{
    if (!parent)
        return nullptr;
    CXMLNode* element = parent->AddChild(u"TextLayerSetting"_s);
    element->SetVersionAttribute(1, 0);
    m_text.Save(element);
    element->AddChildInt(u"Renamed"_s, m_isRenamed);
    return element;
}

bool CTextLayerSettings::Load(const CXMLNode* element)
{
    uint32_t major = 0, minor = 0;
    CStringWithFormating text;
    if (!element || element->Name() != u"TextLayerSetting" || !element->CheckVersion(1, major, minor)
        || !text.Load(element))
        return false;
    *this = CTextLayerSettings(text);
    ReadSwitch(*element, u"Renamed", m_isRenamed);
    if (text.layoutSize.isNull() && !GetText().isEmpty() && text.renderType == TextRenderType::Scaling)
        SetLayoutSize(GetLayoutSize()); // the first version had no box
    return true;
}

} // namespace orv
