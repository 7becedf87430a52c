#include "Products/Mirell/GeoTag/PlaceLookup.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Embedding/ForEachFile.h"
#include "Products/Mirell/GeoTag/CLocationInfoWindow.h"
#include "Products/Mirell/GeoTag/GpsPosition.h"
#include "Products/Mirell/GeoTag/MapSettings.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QEventLoop>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QRegularExpression>
#include <QTextDocumentFragment>
#include <QTimer>

#include <map>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using orv::Str;

namespace {

using Answers = std::vector<std::optional<PlaceNames>>;

constexpr qint64 s_mostBytes = 64 << 20;

orv::Result<Answers> LookUpInBuiltInData(
    const std::vector<PlaceQuestion>& questions, const std::function<bool()>& isCancelled)
{
    const auto data = CMapData::Get();
    if (!data)
        return orv::Failure(Str(168310, "This copy of the program came without").toStdString());
    Answers answers;
    for (const PlaceQuestion& question : questions) {
        if (isCancelled())
            return orv::Failure({}, ECANCELED);
        answers.push_back(FindPlaceNames(*data, question.position));
    }
    return answers;
}

// "Cte d&apos;Azur": each reference by itself, so that nothing else in the text can be taken for markup.
QString ResolveReferences(const QString& text)
{
    static const QRegularExpression reference(u"&[A-Za-z][A-Za-z0-9]*;"_s);
    QString resolved;
    qsizetype end = 0;
    for (auto found = reference.globalMatch(text); found.hasNext();) {
        const QRegularExpressionMatch match = found.next();
        const QString name = match.captured();
        resolved += text.mid(end, match.capturedStart() - end);
        resolved += name == u"&apos;" ? u"'"_s : QTextDocumentFragment::fromHtml(name).toPlainText();
        end = match.capturedEnd();
    }
    return resolved + text.mid(end);
}

PlaceNames ReadAnswer(const QJsonObject& answer)
{
    const auto text = [&answer](const char* member) {
        return ResolveReferences(answer.value(QLatin1String(member)).toString()).trimmed();
    };
    return {.country = text("country"),
        .countryCode = text("cc"),
        .state = text("admin1code"),
        .city = text("admin2code"),
        .sublocation = text("location")};
}

orv::Result<Answers> ReadAnswers(const std::vector<PlaceQuestion>& questions, const QByteArray& body)
{
    const auto failed = [](int code) {
        return orv::Failure(Str(23360, "Looking up place names failed (code %1).").arg(code).toStdString());
    };
    QJsonParseError error;
    const QJsonDocument document = QJsonDocument::fromJson(body, &error);
    if (error.error)
        return failed(5);
    const QJsonValue result = document.object().value("result"_L1);
    QJsonArray list = result.toArray();
    const QJsonObject members = result.toObject();
    for (const auto& each : members)
        list.append(each);
    if (!result.isArray() && !result.isObject())
        return failed(4);

    std::map<int64_t, size_t> places;
    for (size_t i = 0; i < questions.size(); ++i)
        places[questions[i].id] = i;
    Answers answers(questions.size());
    for (const auto& each : std::as_const(list)) {
        const QJsonObject answer = each.toObject();
        const auto place = places.find(answer.value("assetID"_L1).toInteger(-1));
        if (place == places.end()) {
            qWarning("the place service answers for a picture that it wasn't asked about");
            continue;
        }
        if (PlaceNames names = ReadAnswer(answer); !names.IsEmpty())
            answers[place->second] = std::move(names);
    }
    return answers;
}

orv::Result<Answers> AskService(
    const QString& address, const std::vector<PlaceQuestion>& questions, const std::function<bool()>& isCancelled)
{
    if (!IsSafeServiceAddress(address))
        return orv::Failure(Str(168311, "The address of the service for place names").arg(address).toStdString());
    QJsonArray positions;
    for (const auto& [id, position] : questions)
        positions.append(QJsonObject{{"assetID"_L1, qint64{id}}, {"lat"_L1, position.latitude.GetDegrees()},
            {"long"_L1, position.longitude.GetDegrees()}});
    // The token of an account would stand first; no service has one yet.
    const QJsonObject body{
        {"id"_L1, 1}, {"method"_L1, u"LookupGeoLocations"_s}, {"params"_L1, QJsonArray{QString(u""_s), positions}}};

    QNetworkAccessManager network;
    QNetworkRequest request{QUrl(address)};
    request.setHeader(QNetworkRequest::UserAgentHeader, u"OrvGeoLookup"_s);
    request.setHeader(QNetworkRequest::ContentTypeHeader, u"application/jsonrequest"_s);
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::SameOriginRedirectPolicy);
    request.setTransferTimeout(std::chrono::milliseconds(30s).count());
    const std::unique_ptr<QNetworkReply> reply(
        network.post(request, QJsonDocument(body).toJson(QJsonDocument::Compact) + '\n'));
    QEventLoop loop;
    QTimer looks;
    QObject::connect(&looks, &QTimer::timeout, reply.get(), [&] {
        if (isCancelled() || reply->bytesAvailable() > s_mostBytes)
            reply->abort();
    });
    looks.start(100ms);
    QObject::connect(reply.get(), &QNetworkReply::finished, &loop, &QEventLoop::quit);
    loop.exec();

    const int status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    if (isCancelled())
        return orv::Failure({}, ECANCELED);
    if (status == 0)
        return orv::Failure(Str(22767, "The place name couldn't be found.").toStdString());
    if (status != 200 || reply->error())
        return orv::Failure(Str(23360, "Looking up place names failed (code %1).").arg(status).toStdString());
    return ReadAnswers(questions, reply->readAll());
}

// Behind a window that tells how far it is. Nothing: it was cancelled, or failed and the person knows.
using Cancelled = std::function<bool()>;
std::optional<Answers> LookUp(QWidget* owner, const std::function<std::vector<PlaceQuestion>(const Cancelled&)>& ask)
{
    orv::Result<Answers> answers;
    const auto work = [&](MP_Callbacks& progress) {
        const Cancelled isCancelled = [&progress] { return progress.IsCancelled(); };
        const std::vector<PlaceQuestion> questions = ask(isCancelled);
        answers = isCancelled() ? orv::Failure({}, ECANCELED) : LookUpPlaces(questions, isCancelled);
        return true;
    };
    CMirellMarqueeProgressDialog::Run(
        owner, {.title = Str(168312, "Place names"), .text = Str(23358, "Looking up place names…"), .work = work});
    if (answers)
        return std::move(*answers);
    if (answers.error().code != ECANCELED)
        MirellMessageBox(owner, ExplainByMessage(answers.error()));
    return {};
}

// One place for all files, or one for each.
void Write(
    IBrowser& browser, const CDirRefTable& files, const Answers& names, const std::vector<GeoPosition>& positions)
{
    const CDirRefTable reached = ForEachFile(browser.GetFrameWnd(),
        {.title = Str(168313, "Writing place names"),
            .failure = Str(168314, "Its names stay as they are"),
            .files = files,
            .change = [&](const DirEntryRefCountPtr& file, int index) -> orv::Result<> {
                const size_t place = names.size() == 1 ? 0 : static_cast<size_t>(index);
                return names[place] ? WritePlaceNames(file, *names[place], positions[place])
                                    : orv::Failure(Str(168315, "No place was found there.").toStdString());
            },
            .explain = ExplainByMessage});
    if (const auto& tellAllWindows = BrowseHost().OnDirEntriesChanged; tellAllWindows && !reached.IsEmpty())
        tellAllWindows(reached);
}

// What the files say of their places already, perhaps because somebody typed it, is only replaced by who wants that.
bool ConfirmReplacing(QWidget* owner, const std::vector<PlaceNames>& present, Answers& names)
{
    Answers kept = names;
    bool areReplaced = false;
    for (size_t i = 0; i < present.size(); ++i)
        for (const auto name : {&PlaceNames::country, &PlaceNames::countryCode, &PlaceNames::state, &PlaceNames::city,
                 &PlaceNames::sublocation})
            if (const QString& old = present[i].*name; kept[i] && !old.isEmpty()) {
                QString& found = (*kept[i]).*name;
                areReplaced |= !found.isEmpty() && found != old;
                found = old;
            }
    if (!areReplaced)
        return true;
    const MessageAnswer answer = MirellMessageBox(owner,
        Str(168361, "Replace the names that some pictures already have for their places?"), MessageButtons::YesNoCancel,
        MessageIcon::Question,
        {.action = Str(168362, "Replace"), .defaultAnswer = MessageAnswer::No, .refusal = Str(168363, "Keep them")});
    if (answer == MessageAnswer::No)
        names = std::move(kept);
    return answer != MessageAnswer::Cancel;
}

} // namespace

orv::Result<Answers> LookUpPlaces(const std::vector<PlaceQuestion>& questions, const std::function<bool()>& isCancelled)
{
    const QString service = MapServices::Load().places;
    return service.isEmpty() ? LookUpInBuiltInData(questions, isCancelled)
                             : AskService(service, questions, isCancelled);
}

void ShowPlaceNames(IBrowser& browser, const CDirRefTable& files, const GeoPosition& position)
{
    QWidget* const owner = browser.GetFrameWnd();
    const auto answers = LookUp(owner, [&](auto&) { return std::vector{PlaceQuestion{1, position}}; });
    if (!answers)
        return;
    if (!answers->front()) {
        MirellMessageBox(owner, Str(168315, "No place was found there."), MessageButtons::Ok, MessageIcon::Information);
        return;
    }
    CLocationInfoWindow window(browser, files, *answers->front());
    if (window.exec() == QDialog::Accepted)
        Write(browser, files, *answers, {position});
}

void FillInPlaceNames(IBrowser& browser, const CDirRefTable& files)
{
    QWidget* const owner = browser.GetFrameWnd();
    CDirRefTable placed;
    std::vector<GeoPosition> positions;
    std::vector<PlaceNames> present;
    auto answers = LookUp(owner, [&](const Cancelled& isCancelled) {
        LoadGpsPositions(*browser.GetDataManager(), files, {});
        const auto data = CMapData::Get();
        std::vector<PlaceQuestion> questions;
        for (const DirEntryRefCountPtr& file : files) {
            if (isCancelled())
                break;
            if (const auto position = ReadGpsPosition(*file, LoadMode::CatalogOrFile)) {
                placed.Add(file);
                positions.push_back(*position);
                const PlaceNames names = ReadPlaceNames(*file); // those of a place far away go in any case
                present.push_back(data && AreFarFrom(*data, names, *position) ? PlaceNames() : names);
                questions.push_back({file->GetUniqueID(), *position});
            }
        }
        return questions;
    });
    if (!answers)
        return;
    if (placed.IsEmpty())
        MirellMessageBox(owner, Str(168316, "None of these pictures has a place on the map yet."), MessageButtons::Ok,
            MessageIcon::Information);
    else if (ConfirmReplacing(owner, present, *answers))
        Write(browser, placed, *answers, positions);
}
