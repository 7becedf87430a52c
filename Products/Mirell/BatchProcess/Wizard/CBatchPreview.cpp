#include "Products/Mirell/BatchProcess/Wizard/CBatchPreview.h"

#include "Common/PImage/Scaling.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/BatchProcess/Operations/Overlays.h"

#include <QElapsedTimer>

#include <mutex>

using namespace orv;

namespace {

constexpr int DraftSide = 2048;
constexpr int SlowAfterMs = 750;

class CStopOnRequest final : public RImage::CDecodeImageCancel {
public:
    explicit CStopOnRequest(const std::stop_token& stop)
        : m_stop(stop)
    {
    }
    [[nodiscard]] bool IsCancelled() const override { return m_stop.stop_requested(); }

private:
    const std::stop_token& m_stop;
};

// A picture and what each operation has made of it last time.
struct Chain {
    struct Link {
        BatchOperationId id;
        FilterValues values;
        bool showsMarks;
        CBatchPreview::Side result;
    };
    CBatchPreview::Side source;
    std::vector<Link> links;

    [[nodiscard]] const CBatchPreview::Side& Last() const { return links.empty() ? source : links.back().result; }

    // False: stopped, or this operation can't be done.
    bool Run(
        size_t position, BatchOperationId id, const FilterValues& values, bool showsMarks, const Progress& progress)
    {
        if (position < links.size()) {
            const Link& known = links[position];
            if (known.id == id && known.showsMarks == showsMarks && known.values == values)
                return true;
            links.resize(position);
        }
        const auto [picture, size] = Last();
        const BatchOperation& operation = GetBatchOperation(id);
        const CDIBPtr result = operation.Run({values, picture, size, progress, showsMarks});
        if (result)
            links.push_back({id, values, showsMarks, {result, operation.GetOutputSize(values, size)}});
        return bool(result);
    }
};

} // namespace

struct CBatchPreview::Worker {
    std::mutex lock; // held by the task that works
    QString file;
    std::shared_ptr<Image> image;
    QSize fullSize;
    QByteArray profile;
    CDIBPtr decoded;
    Chain draft, sharp;

    // At least this part of the full size, as far as it has so many pixels.
    CDIBPtr Decode(double scale, const std::stop_token& stop)
    {
        const QSize wanted = (QSizeF(fullSize) * std::min(scale, 1.0)).toSize().expandedTo({1, 1});
        if (!decoded || (decoded->GetWidth() < wanted.width() && decoded->GetWidth() < fullSize.width())) {
            DecodeParams params;
            const bool isDraft = std::max(wanted.width(), wanted.height()) <= DraftSide;
            params.width = params.height = isDraft ? DraftSide : 0;
            params.bitsPerPixel = 32;
            params.keepAlpha = true;
            const CStopOnRequest cancel(stop);
            decoded = image->DecodeInSteps(params, nullptr, &cancel) ? image->GetDisplayDIB() : CDIBPtr();
            image->ClearPages(false);
        }
        if (!decoded || wanted.width() >= decoded->GetWidth())
            return decoded;
        return IP_Resize(decoded, wanted, ResizeKind::Average);
    }

    bool Open(const QString& path)
    {
        if (std::exchange(file, path) != path) {
            decoded = {};
            draft = sharp = {};
            image = OpenImageShared(path);
            fullSize = image->CanOpen() ? QSize(image->GetWidth(), image->GetHeight()) : QSize();
            profile = fullSize.isEmpty() ? QByteArray() : image->GetColorProfile();
        }
        return !fullSize.isEmpty();
    }

    // Nothing when it was stopped.
    std::optional<Pictures> Render(Chain& chain, const Request& request, double scale, const std::stop_token& stop,
        const std::function<void(const QString&)>& tell)
    {
        const QSize wanted = (QSizeF(fullSize) * std::min(scale, 1.0)).toSize();
        if (!chain.source.picture || std::abs(chain.source.picture->GetWidth() - wanted.width()) > 1) {
            chain = {{Decode(scale, stop), fullSize}, {}};
            if (stop.stop_requested())
                return {};
        }
        Pictures pictures{chain.source, chain.source, profile, {}};
        if (!chain.source.picture) {
            pictures.problem = Str(21022, "The picture can't be read.");
            return pictures;
        }
        if (request.stage == Stage::Original)
            return pictures;
        QElapsedTimer time;
        time.start();
        size_t position = 0;
        for (const BatchOperationId id : request.profile.GetActive()) {
            const bool isSet = request.stage == Stage::Operation && id == request.operation;
            if (request.stage == Stage::Operation && id > request.operation)
                break;
            const Side input = position == 0 ? chain.source : chain.links[position - 1].result;
            if (isSet) {
                pictures.before = pictures.after = input;
                if (GetBatchOperation(id).showsInput)
                    return pictures;
            }
            const auto progress = [&](int /*done*/, int /*total*/) {
                if (time.isValid() && time.elapsed() > SlowAfterMs) {
                    tell(GetBatchOperation(id).GetName());
                    time.invalidate();
                }
                return !stop.stop_requested();
            };
            const bool worked = chain.Run(position, id, request.profile[id].values, isSet, progress);
            if (stop.stop_requested())
                return {};
            if (!worked) {
                pictures.problem = GetBatchOperation(id).failure;
                break;
            }
            pictures.after = chain.links[position++].result;
        }
        if (request.stage == Stage::Operation && !request.profile[request.operation].isActive)
            pictures.before = pictures.after;
        return pictures;
    }
};

CBatchPreview::CBatchPreview()
    : m_pWorker(std::make_shared<Worker>())
{
}

CBatchPreview::~CBatchPreview()
{
    m_port.Close();
}

void CBatchPreview::Show(const Request& request)
{
    m_runner.Run(
        [this, port = m_port, worker = m_pWorker, request = Request(request)](const std::stop_token& stop) mutable {
            const std::lock_guard guard(worker->lock);
            const QString text = request.profile[BatchOperationId::Text].values.Text(TextOverlayKey);
            const auto show = [&](Pictures pictures) {
                pictures.text = text;
                pictures.filledText = request.profile[BatchOperationId::Text].values.Text(TextOverlayKey);
                port.Post([this, pictures, stop] {
                    if (!stop.stop_requested())
                        Q_EMIT Rendered(pictures);
                });
            };
            const auto tell = [&](const QString& step) { port.Post([this, step] { Q_EMIT ProgressChanged(step); }); };
            if (stop.stop_requested())
                return;
            if (!request.file)
                return show({});
            if (!worker->Open(request.file->GetPath()))
                return show({{}, {}, {}, Str(21022, "The picture can't be read.")});
            request.profile = FilledInFor(request.profile, *request.file);

            const QSize all = worker->fullSize, fitted = all.scaled(request.room, Qt::KeepAspectRatio).boundedTo(all);
            const double draft = double(fitted.width()) / all.width();
            std::optional<Pictures> pictures = worker->Render(worker->draft, request, draft, stop, tell);
            if (pictures)
                show(*pictures);
            if (pictures && pictures->after.picture && draft < 1) {
                const Side& shown = pictures->after;
                const double fit = std::min(double(request.room.width()) / shown.fullSize.width(),
                    double(request.room.height()) / shown.fullSize.height());
                const double needed = std::min(request.zoom > 0 ? request.zoom : fit, 1.0),
                             has = double(shown.picture->GetWidth()) / shown.fullSize.width();
                if (has < 0.8 * needed)
                    if ((pictures = worker->Render(worker->sharp, request, draft * needed / has, stop, tell))) {
                        pictures->isSharp = true;
                        show(*pictures);
                    }
            }
            tell({});
        });
}
