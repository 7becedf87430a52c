#include "Common/PlugIns/MakerNoteModule.h"

#include "Common/Metadata/MakerNotes.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/PlugIns/CodecLease.h"
#include "Common/PlugIns/PlugInSettings.h"
#include "Common/PlugIns/Worker/CPacket.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

std::vector<MakerNoteItem> Decode(const std::string& module, const MakerNote& note)
{
    CPacket question;
    question.Put(WorkerCall::MakerNote).PutText(module).Put(note.makerId);
    question.PutBytes(
        {reinterpret_cast<const uint8_t*>(note.bytes.constData()), static_cast<size_t>(note.bytes.size())});
    question.PutText(note.make.toStdString()).PutText(note.model.toStdString());

    CodecLease helper;
    helper.SetPatience(std::chrono::seconds(2));
    CPacket answer;
    std::vector<MakerNoteItem> items;
    if (helper.Call(question, answer) != ORV_OK)
        return items;
    for (;;) {
        MakerNoteItem item;
        item.field = answer.Get<int32_t>();
        item.raw = QString::fromStdString(answer.GetText());
        item.shown = QString::fromStdString(answer.GetText());
        if (answer.IsBroken())
            return items; // the end
        if (item.field >= 202 && item.field <= 487)
            items.push_back(std::move(item));
    }
}

} // namespace

void UseMakerNoteModule()
{
    const QString name = u"metadata_makernotes.apl"_s, path = GetProgramFolder() + u"/PlugIns/"_s + name;
    if (QFile::exists(path) && PlugInSettings::Load().IsEnabled(name))
        SetMakerNoteDecoder(
            [module = QFile::encodeName(path).toStdString()](const MakerNote& note) { return Decode(module, note); });
}

} // namespace orv
