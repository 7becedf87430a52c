#include "Products/Mirell/BatchProcess/Operations/BatchOperation.h"

#include "Common/PImage/Convert.h"
#include "Products/Mirell/BatchProcess/Operations/Operations.h"

#include <QComboBox>

using namespace orv;

void BatchOperationCall::Prepare(CFilterParams& params) const
{
    params.m_pixelScale = float(Scale());
    params.m_progress = progress;
}

QSize BatchOperation::GetOutputSize(const FilterValues& values, QSize size) const
{
    const QSize resized = resize ? resize(values, size) : size;
    return resized.isEmpty() ? size : resized;
}

CDIBPtr BatchOperation::Run(const BatchOperationCall& call) const
{
    const bool isDeep = call.picture->Is16BitPerChannel();
    if (!needsColour || call.picture->GetBitCount() >= 24)
        return run(call);
    const CDIBPtr coloured = IP_ConvertPixelFormat(call.picture, isDeep ? FormatRGBA64 : FormatBGR24);
    return coloured ? run({call.values, coloured, call.fullSize, call.progress, call.showsMarks}) : CDIBPtr();
}

FilterDescription DescribeOperation(const QString& title, std::vector<FilterRow> rows)
{
    FilterDescription page("", 0, "", title);
    page.rows.push_back(Rows::Group(title));
    std::ranges::move(rows, std::back_inserter(page.rows));
    page.Complete();
    return page;
}

std::vector<FilterRow> ShownFor(const char* key, int value, std::vector<FilterRow> rows)
{
    std::erase_if(rows, [](const FilterRow& row) { return row.kind == FilterRow::Kind::Group; }); // would always show
    for (FilterRow& row : rows)
        row.shownIf = [isIt = Rows::Is(key, value), own = row.shownIf](
                          const FilterValues& values) { return isIt(values) && (!own || own(values)); };
    return rows;
}

std::vector<FilterRow> Joined(std::initializer_list<std::vector<FilterRow>> parts)
{
    std::vector<FilterRow> all;
    for (const std::vector<FilterRow>& part : parts)
        all.insert(all.end(), part.begin(), part.end());
    return all;
}

std::vector<FilterRow> ConvertingChoice(
    const char* key, const QString& label, std::vector<FilterChoice> choices, int standard, ConvertValues convert)
{
    const auto [least, greatest] = std::ranges::minmax(choices, {}, &FilterChoice::value);
    FilterRow value = Rows::Stored(key, least.value, greatest.value).Default(standard);
    value.choices = choices;
    return {Rows::Control([=](FilterPage& page) {
                auto* list = new QComboBox;
                for (const FilterChoice& choice : choices)
                    list->addItem(choice.text, choice.value);
                QObject::connect(list, &QComboBox::activated, &page, [&page, list, key, convert] {
                    FilterValues values = page.Edited().Set(key, double(list->currentData().toInt()));
                    convert(values, page.Values(), page.PictureSize());
                    page.Change(values);
                });
                page.Follow(
                    list, [&page, list, key] { list->setCurrentIndex(list->findData(page.Values().Int(key))); });
                return CaptionedRow(label, list);
            }),
        value};
}

const std::array<BatchOperation, BatchOperationCount>& GetBatchOperations()
{
    static const std::array<BatchOperation, BatchOperationCount> s_operations{MakeRotate(), MakeCrop(), MakeResize(),
        MakeColour(), MakeChannelMixer(), MakeSepia(), MakeExposure(), MakeLocalContrast(), MakeSharpness(),
        MakeNoise(), MakeVignette(), MakeText(), MakeWatermark()};
    return s_operations;
}

const std::array<BatchOperationId, BatchOperationCount>& GetBatchDisplayOrder()
{
    using enum BatchOperationId;
    static constexpr std::array s_order{Rotate, Crop, Resize, Colour, ChannelMixer, Sepia, Exposure, LocalContrast,
        Noise, Sharpness, Vignette, Text, Watermark};
    return s_order;
}
