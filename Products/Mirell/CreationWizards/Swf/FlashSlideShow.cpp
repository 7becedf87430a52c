#include "Products/Mirell/CreationWizards/Swf/FlashSlideShow.h"

#include "Common/Platform/CTemporaryFolder.h"
#include "Common/Platform/Files.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/EncoderOptions.h"
#include "Common/ThemeLib/Wizard/CPathAnalyzer.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/CreationWizards/Frame/CUnfinishedFiles.h"
#include "Products/Mirell/CreationWizards/Frame/PageFiles.h"

#include <QRandomGenerator>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

struct Slide {
    FlashPicture picture;
    FlashSlide how;
};

QByteArray LabelOf(size_t slide)
{
    return "SLIDE" + QByteArray::number(qulonglong(slide + 1));
}

void AddSlides(const FlashStage& stage, const FlashShowOrder& order, const std::vector<Slide>& slides)
{
    constexpr int clipDepth = 500, msPerSecond = 1000;
    if (slides.size() > 1 && order.isManual)
        stage.movie.Do(FActions().Stop());
    if (slides.size() > 1)
        AddButtons(stage,
            order.isManual         ? FlashButtons::ByHand
                : order.hasButtons ? FlashButtons::All
                                   : FlashButtons::None);
    stage.movie.Place({.depth = 1,
        .character = stage.DefineCover(stage.size.width(), stage.size.height()),
        .clipDepth = clipDepth}); // nothing is seen outside the movie
    if (slides.size() == 1) {
        const FlashPicture& only = slides.front().picture;
        stage.movie.Place({.depth = clipDepth, .character = only.shape, .matrix = stage.GetPlace(only)});
        return stage.movie.ShowFrame();
    }
    for (size_t i = 0; i < slides.size(); ++i) {
        const size_t next = (i + 1) % slides.size(), before = (i + slides.size() - 1) % slides.size();
        stage.movie.Do(FActions().Set("prev", LabelOf(before)).Set("next", LabelOf(next)));
        stage.movie.Label(LabelOf(i));
        const FlashSlide& how = slides[i].how;
        AddSlide(stage, how.transition, how.showMs / msPerSecond, how.changeMs / msPerSecond, slides[i].picture,
            slides[next].picture);
    }
    if (!order.repeats)
        stage.movie.Do(FActions().Stop());
}

} // namespace

FlashTransition FindFlashTransition(const QString& name)
{
    constexpr std::pair<int, FlashTransition> named[] = {{TextId(21689, "Doors"), FlashTransition::Doors},
        {TextId(21618, "Fade"), FlashTransition::Fade}, {TextId(21691, "Iris"), FlashTransition::Iris},
        {TextId(21620, "Slide"), FlashTransition::Slide}, {TextId(21690, "Stretch"), FlashTransition::Stretch}};
    if (name.compare(Str(10371, "Random"), Qt::CaseInsensitive) == 0)
        return named[QRandomGenerator::global()->bounded(int(std::size(named)))].second;
    for (const auto& [text, transition] : named)
        if (name.compare(Str(text), Qt::CaseInsensitive) == 0)
            return transition;
    return FlashTransition::Cut;
}

Result<> BuildFlash(const FlashShowOrder& order, const FlashProgress& progress)
{
    const CPathAnalyzer place(order.output);
    const auto fail = [&place](const Error& error) { return Failure(place.Explain(error).toStdString(), error.code); };
    if (order.size.isEmpty() || order.framesPerSecond < 1 || order.slides.size() != size_t(order.pictures.GetCount()))
        return fail({.message = {}, .code = EINVAL});

    // What is stretched may need more pixels in one direction than proportions allow.
    const QSize box = order.stretches ? order.size * 2 : order.size;
    const CTemporaryFolder folder;
    const Result<std::vector<PageFile>> pages
        = MakePageFiles({.folder = folder,
                            .pictures = order.pictures,
                            .box = box,
                            .jpegOptions = LoadEncoderOptions({}, u"ExportEncodeSettings"_s, FormatId("JPG"))},
            [&progress](int done, int total) { return progress(FlashPictures, double(done) / total); });
    if (!pages)
        return tl::unexpected(pages.error());

    FMovie movie(order.background);
    const FlashStage stage{movie, order.size, order.background, order.framesPerSecond, order.stretches};
    std::vector<Slide> slides;
    uint64_t bytes = 0;
    for (const PageFile& page : *pages) {
        const uint64_t length = GetFileInfo(page.path).value_or(FileInfo()).size;
        bytes += length;
        slides.push_back({stage.Define(page.path, length, page.size), order.slides[size_t(page.picture)]});
    }
    if (const QString problem = place.FindProblem(bytes); !problem.isEmpty())
        return Failure(problem.toStdString());
    if (order.order == FlashShowOrder::Reversed)
        std::ranges::reverse(slides);
    else if (order.order == FlashShowOrder::Random)
        std::ranges::shuffle(slides, *QRandomGenerator::global());
    AddSlides(stage, order, slides);

    CUnfinishedFiles files;
    const Result<QString> path = files.Begin(order.output);
    if (!path)
        return fail(path.error());
    const Result<> written = movie.Write(*path, order.size, order.framesPerSecond,
        [&progress](int done, int total) { return progress(FlashFile, double(done) / total); });
    if (!written)
        return written.error().code == EFBIG
            ? Failure(Str(266031, "The movie would be too long. Choose fewer pictures, shorter").toStdString(), EFBIG)
            : fail(written.error());
    if (const Result<> finished = files.Finish(); !finished)
        return fail(finished.error());
    return {};
}
