#include "Products/Mirell/BatchTools/Turning/CBatchRotate.h"

#include "Common/Metadata/FileMetadata.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

CBatchRotate::CBatchRotate(const QString& keyPath, int fileCount)
    : saving(keyPath, {u"BatchRotate"_s, u"BatchRotate"_s, {}, Str(4201, "_rotated"), BatchTarget::Originals})
    , m_keyPath(keyPath)
{
    const orv::RegKey key(orv::RegRoot::User, keyPath);
    const auto isOn = [&](const QString& name) { return key.GetDWORD(u"BatchRotate"_s + name, 1) != 0; };
    appliesToAll = fileCount > 1 && isOn(u"ApplyToAll"_s);
    isLossless = isOn(u"Force"_s);
    usesLastOperation = isOn(u"UsePreviousOperation"_s);
    const uint32_t last
        = usesLastOperation ? key.GetDWORD(u"BatchRotatePreviousOperation"_s, Nothing) : uint32_t(Nothing);
    files.resize(size_t(fileCount), {last <= MirroredLeft ? Operation(last) : Nothing, false});
}

void CBatchRotate::SaveSettings() const
{
    if (!saving.isRemembered)
        return;
    saving.Save();
    const orv::RegKey key(orv::RegRoot::User, m_keyPath);
    if (files.size() > 1)
        key.SetDWORD(u"BatchRotateApplyToAll"_s, appliesToAll);
    key.SetDWORD(u"BatchRotateForce"_s, isLossless);
    key.SetDWORD(u"BatchRotateUsePreviousOperation"_s, usesLastOperation);
    key.SetDWORD(u"BatchRotatePreviousOperation"_s, uint32_t(GetChoice(int(files.size()) - 1).operation));
}

bool CBatchRotate::ChangesAnything() const
{
    return appliesToAll ? files.front().operation != Nothing
                        : std::ranges::any_of(files, [](const RotateFile& file) { return file.operation != Nothing; });
}

orv::Turning CBatchRotate::ToTurning(Operation operation)
{
    using orv::Turning;
    // The last two are turned first and then mirrored.
    constexpr std::array turnings{Turning::None, Turning::Left, Turning::Around, Turning::Right, Turning::None,
        Turning::Mirror, Turning::Flip, Turning::Transpose, Turning::Transverse};
    return turnings[size_t(operation)];
}

orv::Result<std::vector<BatchOutput>> CBatchRotate::Plan(const BatchSource& source) const
{
    const RotateFile choice = GetChoice(source.index);
    if (choice.operation == Nothing)
        return orv::Failure(Str(260070, "The picture stays as it is.").toStdString(), BatchSkips);
    if (const auto summary = ReadPictureSummary(source.path);
        choice.operation == Upright && (!summary || summary->orientation <= 1))
        return orv::Failure(Str(260071, "The picture stands upright already.").toStdString(), BatchSkips);

    auto output = saving.MakeOutput(source);
    if (!output)
        return orv::Failure(output.error().message);
    output->canBeTakenBack = true;
    output->write = [choice, isLossless = isLossless, saving = saving](const BatchFileWork& work) -> orv::Result<> {
        const auto before = orv::GetFileInfo(work.source);
        const int result = orv::TurnImageFile(work.source,
            {.turning = ToTurning(choice.operation),
                .target = work.source == work.target ? QString() : work.target,
                .existing = work.existing,
                .onlyFirstPage = !choice.allPages,
                .mayEncodeAgain = !isLossless,
                .stampsExif = saving.keepsMetadata,
                .originals = work.originals,
                .beforeReplacing = work.beforeReplacing,
                .progress = work.progress});
        if (result == orv::PlugInOk)
            return saving.keepsTime && before ? orv::SetModifiedTime(work.target, before->modified) : orv::Result<>();
        const int why = result == orv::PlugInUnsupported ? TextId(121121, "It can't be turned without loss")
            : result == orv::PlugInNoFormat              ? TextId(120013, "Pictures of this format can't be saved")
                                                         : orv::TextOfPlugInError(result);
        return orv::Failure(Str(why).toStdString(), result);
    };
    return std::vector{*std::move(output)};
}

BatchJob CBatchRotate::MakeJob(const CDirRefTable& pictures) const
{
    BatchJob job = saving.MakeJob(pictures);
    job.asksAboutLosses = false; // the format stays, and all that is in the file
    job.plan = [self = *this](const BatchSource& source) { return self.Plan(source); };
    return job;
}
