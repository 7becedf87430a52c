#include "Products/Mirell/Batch/Pipeline/Private/BatchPlan.h"

#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Platform/FileName.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/FindSpelling.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QSet>

using namespace orv;
using LogResult = BatchLogLine::Result;

namespace {

struct Loss {
    uint32_t heldBy; // any of these kinds of block keeps it
    int question, skipped;
    bool (*has)(Image&);
};
constexpr auto Bit = [](orv_blob_kind kind) { return 1U << kind; };
constexpr Loss s_losses[] = {
    {Bit(ORV_BLOB_AUDIO), TextId(4127, "The audio note of this picture can't be"),
        TextId(4056, "Skipped, because the audio note can't be"), [](Image& image) { return image.HasAudio(); }},
    {Bit(ORV_BLOB_ICC), TextId(4128, "The colour profile of this picture can't be"),
        TextId(4057, "Skipped, because the colour profile can't be"),
        [](Image& image) { return image.HasColorProfile(); }},
    {Bit(ORV_BLOB_EXIF) | Bit(ORV_BLOB_XMP), TextId(4129, "The EXIF and IPTC data of this picture can't be"),
        TextId(4058, "Skipped, because the EXIF and IPTC data can't be"),
        [](Image& image) { return image.HasExif() || image.HasIptc(); }},
};

class CPlanner {
public:
    CPlanner(const BatchJob& job, IBatchHost& host)
        : m_job(job)
        , m_host(host)
        , m_questions(host)
    {
    }

    BatchPlan Run()
    {
        ListPictures();
        for (size_t i = 0; i < m_pictures.size(); ++i) {
            ShowProgress(m_pictures[i], 0.5);
            if (m_host.IsCancelled()) {
                Log(m_pictures[i], LogResult::Skipped, Str(41315, "Cancelled"));
                continue;
            }
            PlanPicture(m_pictures[i]);
        }
        return std::move(m_plan);
    }

private:
    void Log(const BatchSource& source, LogResult result, const QString& message)
    {
        m_plan.log.push_back({source.index, {.result = result, .source = source.path, .message = message}});
    }

    // All pictures are gone through twice; `part`: what was done before.
    void ShowProgress(const BatchSource& source, double part)
    {
        m_host.OnStep(source.path, m_step, part + 0.5 * source.index / m_job.pictures.GetCount());
    }

    // Each file once, however often it was chosen.
    void ListPictures()
    {
        for (int i = 0; i < m_job.pictures.GetCount() && !m_host.IsCancelled(); ++i) {
            const DirEntryRefCountPtr& listed = m_job.pictures[i];
            const DirEntryRefCountPtr target = listed->IsLink() ? listed->GetLinkTarget() : DirEntryRefCountPtr();
            const DirEntryRefCountPtr& entry = target ? target : listed;
            const CPictureTurn turn(entry); // a list may just be giving it another name
            BatchSource source{
                entry, entry->GetPath(), i, m_pictures.empty() ? QString() : m_pictures.front().firstPath};
            if (source.firstPath.isEmpty())
                source.firstPath = source.path;
            ShowProgress(source, 0);
            const auto info = GetFileInfo(source.path);
            m_plan.drives.Note(GetParentPath(source.path));
            if (!info && !m_job.pixels)
                Log(source, LogResult::Failed, Str(41271, "The picture can't be opened."));
            else if (!info || IsNew(*info, source.path))
                m_pictures.push_back(std::move(source));
        }
    }

    // One file may have several names, each of them a picture of its own, but also several ways that lead to one name.
    bool IsNew(const FileInfo& info, const QString& path)
    {
        const auto [first, last] = m_identities.equal_range(Identity(info));
        if (std::any_of(
                first, last, [&](const auto& known) { return IsSameName(m_pictures[known.second].path, path); }))
            return false;
        m_identities.emplace(Identity(info), m_pictures.size());
        return true;
    }
    static bool IsSameName(const QString& one, const QString& other)
    {
        if (one == other)
            return true;
        const auto real = GetRealPath(one), otherReal = GetRealPath(other);
        return real && otherReal && *real == *otherReal;
    }

    // The picture of the job that this file is.
    const BatchSource* FindPicture(const FileInfo& info, const QString& path) const
    {
        const auto [first, last] = m_identities.equal_range(Identity(info));
        const auto named
            = m_identities.count(Identity(info)) < 2 ? first : std::find_if(first, last, [&](const auto& known) {
                  return IsSameName(m_pictures[known.second].path, path);
              });
        return first == last ? nullptr : &m_pictures[(named == last ? first : named)->second];
    }

    void PlanPicture(const BatchSource& source)
    {
        const CCatalogAnswers answers;
        auto outputs = m_job.plan(source);
        if (outputs && !answers.AreComplete()) // names and texts would lack what it says of the picture
            outputs = Failure(Str(169100, "The catalog can't be read at the moment.").toStdString());
        if (!outputs)
            return Log(source, outputs.error().code == BatchSkips ? LogResult::Skipped : LogResult::Failed,
                QString::fromStdString(outputs.error().message));
        m_questions.SetForOneOfMany(m_job.pictures.GetCount() > 1 || outputs->size() > 1);
        BatchUnit unit;
        for (BatchOutput& output : *outputs) {
            if (!AgreesToLosses(source, output))
                continue;
            if (output.joinsLast && !m_plan.units.empty() && !m_plan.units.back().files.empty() && unit.files.empty()) {
                BatchUnit& last = m_plan.units.back();
                if (last.sources.back().index != source.index) {
                    source.Close();
                    last.sources.push_back(Decided(source));
                }
                last.files.back().parts.push_back({int(last.sources.size()) - 1, std::move(output)});
            } else if (PlannedFile file; FindPlace(source, output, file)) {
                file.parts.push_back({0, std::move(output)});
                unit.files.push_back(std::move(file));
            }
        }
        source.Close();
        if (!unit.files.empty()) {
            unit.sources.push_back(Decided(source));
            m_plan.units.push_back(std::move(unit));
        }
    }

    BatchSource Decided(BatchSource source)
    {
        source.stays = m_job.removesSources && IsReadOnly(source.path)
            && !m_questions.Agrees(TextId(133108, "This original is read-only."), TextId(133126, "Move to the trash"),
                source.path, TextId(260093, "Leave it as it is")); // it is converted in any case
        return source;
    }

    bool AgreesToLosses(const BatchSource& source, const BatchOutput& output)
    {
        const PlugInFormat* format = PlugInManager::GetInstance().FindSaveFormat(output.format);
        if (!format || !m_job.asksAboutLosses || output.write)
            return true;
        for (const Loss& loss : s_losses) {
            const bool keeps = loss.heldBy & Bit(ORV_BLOB_ICC) ? output.embedsProfile
                : loss.heldBy & Bit(ORV_BLOB_AUDIO)            ? output.keepsMetadata && output.asksAboutSound
                                                               : output.keepsMetadata;
            // Looking into every file takes time: not when the answer can't matter.
            if (!keeps || format->blobs & loss.heldBy || m_questions.GetAnswerForAll(loss.question) == true
                || !loss.has(source.GetImage())
                || m_questions.Agrees(loss.question, TextId(133014, "Save"), source.path))
                continue;
            Log(source, LogResult::Skipped, Str(loss.skipped));
            return false;
        }
        return true;
    }

    bool FindPlace(const BatchSource& source, const BatchOutput& output, PlannedFile& file)
    {
        constexpr size_t LongestName = 255;
        file.path = FindSpelling(output.path);
        const QString name = GetFileNamePart(file.path);
        if (!file.path.startsWith(u'/') || name.trimmed().isEmpty() || name.contains(QChar(0))
            || ReplaceFileExtension(name, {}).trimmed().isEmpty()) {
            Log(source, LogResult::Failed, Str(133018, "There is no name for the new file."));
            return false;
        }
        if (ToFileBytes(name).size() > LongestName) {
            Log(source, LogResult::Failed, Str(133019, "The name of the new file would be too long."));
            return false;
        }

        m_plan.drives.Note(GetParentPath(file.path));
        const auto there = GetFileInfo(file.path);
        // Of a link, only the link is replaced, unless it was chosen itself.
        const bool isLink = there && there->isLink && file.path != source.path;
        const BatchSource* const picture = there && !isLink ? FindPicture(*there, file.path) : nullptr;
        const bool isOther = picture && picture->index != source.index;
        const bool isOwn = picture && !isOther;
        const bool isFolder = there && there->kind != FileKind::File;
        OverWriteMode mode = output.changesPicture && isOwn ? OWM_REPLACE : m_job.existing;
        // Of a pair, "a.JPG" and "a.jpg" would be made: one file on a card.
        const bool hasTwin = m_takenInAnyCase.contains(file.path.toCaseFolded()) && !(there && IsListed(file.path));
        if (m_taken.contains(file.path) || hasTwin || isOther || isFolder) {
            mode = OWM_RENAME;
        } else if (!FileExists(file.path)) {
            Take(file.path);
            return true;
        }

        if (mode == OWM_ASK)
            mode = m_questions.AskAboutExisting(file.path);
        if (mode == OWM_SKIP) {
            Log(source, LogResult::Skipped, Str(41266, "Skipped, because the file already exists"));
            return false;
        }
        if (mode == OWM_RENAME) {
            file.path = Number(output.path);
        } else {
            file.place = isOwn ? PlannedFile::Place::ChangesPicture : PlannedFile::Place::Replaces;
            m_plan.changedBytes += isOwn ? there->size : 0;
            if (IsReadOnly(file.path)
                && !m_questions.Agrees(
                    TextId(133020, "This file is read-only."), TextId(122052, "Replace"), file.path)) {
                Log(source, LogResult::Skipped, Str(41269, "Skipped, because the file is read-only"));
                return false;
            }
        }
        Take(file.path);
        return true;
    }

    // On a card, "a.JPG" is there as soon as "a.jpg" is. Only one of them has an entry in the folder.
    bool IsListed(const QString& path)
    {
        const auto [listed, isNew] = m_listed.try_emplace(GetParentPath(path));
        if (isNew)
            for (CFolderReader reader(listed->first); reader.Next();)
                listed->second.insert(reader.Name());
        return listed->second.contains(GetFileNamePart(path));
    }

    void Take(const QString& path)
    {
        m_taken.insert(path);
        m_takenInAnyCase.insert(path.toCaseFolded());
    }

    QString Number(const QString& path)
    {
        const QString extension = GetExtension(path), base = ReplaceFileExtension(path, {});
        int& number = m_numbers.try_emplace(path, m_job.numbersFromOne ? 1 : 2).first->second;
        for (;; ++number) {
            const QString numbered = AppendExtension(base + u'_' + QString::number(number), extension);
            if (!m_takenInAnyCase.contains(numbered.toCaseFolded()) && !FileExists(FindSpelling(numbered)))
                return numbered;
        }
    }

    static std::pair<uint64_t, uint64_t> Identity(const FileInfo& info) { return {info.device, info.inode}; }

    const BatchJob& m_job;
    IBatchHost& m_host;
    CBatchQuestions m_questions;
    const QString m_step = Str(133117, "Preparing");
    BatchPlan m_plan;
    std::vector<BatchSource> m_pictures;
    std::multimap<std::pair<uint64_t, uint64_t>, size_t> m_identities; // of all pictures, with their place above
    QSet<QString> m_taken, m_takenInAnyCase;                           // by files of this run
    std::map<QString, QSet<QString>> m_listed;                         // names by folder, before anything is written
    std::map<QString, int> m_numbers;                                  // the next one to try
};

} // namespace

Image& BatchSource::GetImage() const
{
    if (!image)
        image = OpenImageShared(path);
    return *image;
}

uint32_t BatchSource::GetFormat() const
{
    return GetImage().CanOpen() ? GetImage().GetFormatID() : PlugInManager::GetInstance().GetFormatIdForPath(path);
}

BatchPlan MakeBatchPlan(const BatchJob& job, IBatchHost& host)
{
    return CPlanner(job, host).Run();
}
