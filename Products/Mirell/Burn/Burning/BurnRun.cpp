#include "Products/Mirell/Burn/Burning/BurnRun.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Burn/Burning/CBurnHelper.h"

#include <QTemporaryDir>

#include <unistd.h>

#include <cerrno>
#include <cstring>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

class CBurnRun {
public:
    CBurnRun(CDataManager& data, const BurnPlan& plan, const BurnTarget& target,
        const std::function<bool(BurnStep, double)>& progress)
        : m_data(data)
        , m_plan(plan)
        , m_target(target)
        , m_progress(progress)
    {
    }

    BurnReport Run()
    {
        const auto done = Work();
        if (!done && done.error().code != ECANCELED && m_report.failure.isEmpty())
            m_report.failure = Explain(done.error());
        m_report.isDone = bool(done);
        m_report.wasCancelled = !done && done.error().code == ECANCELED;
        return m_report;
    }

private:
    bool Tell(BurnStep step, double part)
    {
        if (!m_progress(step, part))
            m_quit.request_stop();
        return !m_quit.stop_requested();
    }

    [[nodiscard]] QString Explain(const orv::Error& error) const
    {
        switch (error.code) {
        case ENOENT:
            return Str(227840, "The program that writes discs is missing.");
        case ENOSPC:
            return IsImage() ? Str(227841, "There isn't enough free space for the image.")
                             : Str(227846, "The files and their catalog don't fit on the disc. Put in another one.");
        default:
            return Str(227842, "The disc wasn't written. The drive says: %1")
                .arg(QString::fromStdString(error.message));
        }
    }

    // It's this computer that has no room, not the disc.
    tl::unexpected<orv::Error> CantPrepare()
    {
        m_report.failure = Str(227847, "The disc can't be prepared in “%1”. Check that there is enough free space")
                               .arg(orv::ToDisplayName(m_target.workFolder));
        return orv::Failure("no room for temporary files", EIO);
    }

    [[nodiscard]] bool IsImage() const { return m_target.drive.isEmpty(); }
    [[nodiscard]] QString GetEarlierSessions() const // their address; empty: there are none
    {
        if (IsImage())
            return m_target.addsSession ? u"stdio:"_s + m_target.image : QString();
        return m_target.erases ? QString() : m_target.drive;
    }

    orv::Result<> Work()
    {
        // The catalog and whatever the burning program can't open itself: in archives, on cameras.
        static_cast<void>(orv::CreateFolders(m_target.workFolder)); // what follows tells
        const QTemporaryDir work(orv::PathCombine(m_target.workFolder, u"disc-XXXXXX"_s));
        if (!work.isValid())
            return CantPrepare();
        BurnPlan plan = m_plan;
        if (const QString held = GetEarlierSessions(); !held.isEmpty()) {
            const auto there = ListDisc(held, m_quit.get_token());
            if (!there)
                return tl::unexpected(there.error());
            m_report.before = RespectEarlierSessions(plan, *there, m_quit.get_token());
        }
        if (m_target.withCatalog && !(plan.isCatalogRead && plan.known.empty()))
            if (const auto added = AddCatalog(plan, orv::PathCombine(work.path(), u"Catalog"_s)); !added)
                return added;
        if (const auto collected = Collect(plan, work.path()); !collected)
            return collected;
        if (!IsImage())
            return Write(plan, m_target.drive);
        if (m_target.addsSession)
            return WriteImage(plan, m_target.image);
        // A new one gets its name when it is whole; what had the name goes to the trash.
        const QString unfinished = orv::PathCombine(
            orv::GetParentPath(m_target.image), u".%1.part"_s.arg(orv::GetFileNamePart(m_target.image)));
        static_cast<void>(orv::DeleteFile(unfinished));
        auto written = WriteImage(plan, unfinished);
        if (written && orv::FileExists(m_target.image))
            written = PutFileAside(m_target.image);
        if (written)
            written = orv::RenameFile(unfinished, m_target.image, orv::IfThere::Replace);
        if (!written)
            static_cast<void>(orv::DeleteFile(unfinished));
        return written;
    }

    orv::Result<> AddCatalog(BurnPlan& plan, const QString& folder)
    {
        if (!orv::CreateFolders(folder))
            return CantPrepare();
        const auto tell = [&](int percent) { return Tell(BurnStep::Catalog, percent / 100.0); };
        const CatalogResult result = plan.isCatalogRead
            ? MakeDiscCatalog(m_data, plan.known, m_target.label, folder, tell)
            : CatalogResult::CatalogBusy;
        if (m_quit.stop_requested())
            return orv::Failure("cancelled", ECANCELED);
        if (result != CatalogResult::Done) {
            m_report.failure = IsBusy(result)
                ? Str(169100, "The catalog can't be read at the moment.")
                : Str(227843, "The catalog for the disc couldn't be made. Check that there is enough");
            return orv::Failure("no catalog for the disc", EIO);
        }
        // Each session has one of its own: it knows nothing of the files of the others.
        QString name = u"Catalog "_s + QLocale::c().toString(QDateTime::currentDateTime(), u"yyyy-MM-dd HH.mm.ss"_s);
        const auto isTaken = [&](const QString& one) {
            return std::ranges::any_of(
                       plan.folders, [&](const QString& each) { return each.compare(one, Qt::CaseInsensitive) == 0; })
                || std::ranges::any_of(plan.files,
                    [&](const BurnPlan::File& each) { return each.target.compare(one, Qt::CaseInsensitive) == 0; });
        };
        name = orv::MakeUniqueName(name, u'_', [&](const QString& one) { return !isTaken(one); });
        for (orv::CFolderReader files(folder); files.Next();)
            if (const auto info = files.Info(); info && info->kind == orv::FileKind::File)
                plan.Add({orv::PathCombine(folder, files.Name()), name + u'/' + files.Name(), info->size});
        return {};
    }

    orv::Result<> Collect(BurnPlan& plan, const QString& folder)
    {
        int number = 0;
        for (size_t i = 0; i < plan.files.size(); ++i) {
            BurnPlan::File& file = plan.files[i];
            if (!Tell(BurnStep::Collect, double(i) / double(plan.files.size())))
                return orv::Failure("cancelled", ECANCELED);
            if (!orv::FindContainer(file.path) || orv::IsBelowFolder(file.path, folder))
                continue;
            const QString copy = orv::PathCombine(folder, QString::number(++number));
            const auto copied = orv::CopyFile(
                file.path, copy, orv::IfThere::Fail, [this](uint64_t) { return !m_quit.stop_requested(); });
            if (!copied) {
                if (copied.error().code == ENOSPC || copied.error().code == EDQUOT)
                    return CantPrepare();
                if (copied.error().code != ECANCELED)
                    m_report.failure
                        = Str(227844, "“%1” can't be read, so nothing was written.").arg(orv::ToDisplayName(file.path));
                return copied;
            }
            file.path = copy;
        }
        return {};
    }

    orv::Result<> WriteImage(const BurnPlan& plan, const QString& path)
    {
        const auto opened = orv::OpenFile(path, QIODevice::ReadWrite | QIODevice::Unbuffered);
        if (!opened)
            return tl::unexpected(opened.error());
        QFile& image = **opened;
        // A session is added over the padding at the end, and last of all the beginning gets the new list of files.
        constexpr qint64 EndBytes = 1 << 20;
        const qint64 size = image.size(), tail = std::max<qint64>(size - EndBytes, 0);
        const QByteArray first = image.read(EndBytes), last = image.seek(tail) ? image.read(EndBytes) : QByteArray();
        if (std::min(first.size(), last.size()) != std::min(size, EndBytes))
            return orv::Failure("the image can't be read", EIO);

        auto written = Write(plan, u"stdio:"_s + path);
        // What was read back may not have reached the disk yet. The burning library syncs, too, but drops what comes of
        // it; a file that was open all the while hears of it nevertheless, and says why a session couldn't be listed.
        if ((written || written.error().code != ECANCELED) && fsync(image.handle()) != 0)
            written = orv::Failure(std::strerror(errno), errno);
        if (written && m_quit.stop_requested())
            written = orv::Failure("cancelled", ECANCELED);
        if (!written) { // as it was; the room comes first, for disks that are full
            const bool isBack = image.resize(size) && image.seek(0) && image.write(first) == first.size()
                && image.seek(tail) && image.write(last) == last.size() && fsync(image.handle()) == 0;
            if (!isBack)
                qWarning("the image isn't as it was: %s", qPrintable(image.errorString()));
        }
        return written;
    }

    orv::Result<> Write(const BurnPlan& plan, const QString& address)
    {
        CBurnHelper helper;
        const auto tell = [&](const QStringList& command) { return helper.Run(command, {}, m_quit.get_token()); };
        auto told = tell({u"target"_s, address});
        if (told && !m_target.label.isEmpty())
            told = tell({u"label"_s, m_target.label});
        if (told && m_target.speedKB > 0)
            told = tell({u"speed"_s, QString::number(m_target.speedKB)});
        for (const auto& [isWanted, word] : {std::pair(m_target.leavesOpen, u"leave-open"_s),
                 {m_target.erases, u"erase"_s}, {m_target.verifies, u"verify"_s}})
            if (told && isWanted)
                told = tell({word});
        for (const QString& folder : plan.folders)
            if (told)
                told = tell({u"folder"_s, u'/' + folder});
        for (const BurnPlan::File& file : plan.files)
            if (told)
                told = tell({u"file"_s, orv::GetRealPath(file.path).value_or(file.path), u'/' + file.target});
        if (!told)
            return told;

        BurnStep step = BurnStep::Write;
        double part = 0;
        helper.whileWaiting = [&] { Tell(step, part); }; // hears whether the person has cancelled
        const auto written = helper.Run(
            {u"write"_s},
            [&](const QStringList& words) {
                if (words[0] == u"step")
                    step = words.value(1) == u"verify" ? BurnStep::Verify : BurnStep::Write;
                else if (words[0] == u"damaged")
                    m_report.damaged << words.value(1);
                part = words[0] == u"progress" ? words.value(1).toInt() / 100.0 : words[0] == u"step" ? 0 : part;
                Tell(step, part);
            },
            m_quit.get_token());
        if (!written && !m_report.damaged.isEmpty())
            m_report.failure
                = Str(227845, "These files read back differently. Don't trust this disc: burn another one.");
        return written;
    }

    CDataManager& m_data;
    const BurnPlan& m_plan;
    const BurnTarget& m_target;
    const std::function<bool(BurnStep, double)>& m_progress;
    std::stop_source m_quit;
    BurnReport m_report;
};

} // namespace

BurnReport RunBurn(CDataManager& data, const BurnPlan& plan, const BurnTarget& target,
    const std::function<bool(BurnStep, double)>& progress)
{
    return CBurnRun(data, plan, target, progress).Run();
}
