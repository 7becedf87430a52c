// Metadata presets are given to the selected pictures from a menu.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Embedding/ForEachFile.h"
#include "Products/Mirell/Properties/CMetadataWriter.h"
#include "Products/Mirell/Properties/PresetEdits.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Start/EndSignals.h"
#include "Products/Mirell/Trees/Assignment.h"

#include <QMenu>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

class CGivePresets final : public IManageFeature {
public:
    explicit CGivePresets(IManageHost& host)
        : m_host(host)
    {
        host.GetFrameWnd()->Actions().Provide(u"GiveMetadataPreset"_s, [this](QMenu& menu) { FillMenu(menu); });
    }

private:
    [[nodiscard]] CDirRefTable GetFiles() const
    {
        return m_host.GetEntries(EntrySource::ItemSelection).Filter([](const IDirEntry& entry) {
            return !entry.IsFolder();
        });
    }

    void FillMenu(QMenu& menu)
    {
        menu.clear();
        const bool hasFiles = m_host.GetSelectionProperties(EntrySource::ItemSelection).hasFiles;
        for (const QString& name : CMetadataPresets::GetNames())
            menu.addAction(QString(name).replace(u'&', u"&&"_s), [this, name] { Give(name, GetFiles()); })
                ->setEnabled(hasFiles);
        if (menu.isEmpty())
            menu.addAction(Str(228400, "There are no presets yet"))->setEnabled(false);
    }

    void Give(const QString& name, const CDirRefTable& files)
    {
        if (files.IsEmpty())
            return;
        const auto edits = MakeWholePresetEdits(CMetadataPresets::Load(name), *m_host.GetDataManager());
        CWriteNote note; // else "* in summer" would be in half of the files when the program is killed
        const auto give = [&](const DirEntryRefCountPtr& file, int index) -> orv::Result<> {
            note.Keep({files, edits});
            bool areKeywordsTaken = true;
            for (const FieldEdit& edit : edits)
                if (edit.tag == MDSF_DB_KEYWORDS)
                    areKeywordsTaken &= ApplyAssignments(CDirRefTable({file}), edit, *file->GetDataManager(), {index});
            if (auto written = WriteNoted(file, note, edits, index); !written || areKeywordsTaken)
                return written;
            return orv::Failure("the catalog didn't take the keywords", EBUSY);
        };
        m_host.RunPaused([&] {
            BroadcastFileChanges({.changed = ForEachFile(m_host.GetFrameWnd(),
                                      {.title = Str(228401, "Give the preset “%1”").arg(name),
                                          .failure = Str(228402, "Not all fields were written"),
                                          .files = files,
                                          .change = give,
                                          .isNoted = true}),
                .faces = FacesThere::AreKnown});
        });
        ShowWhereListed(files);
        AreDialogsDismissed() ? note.Leave() : note.Forget(); // who ends the session doesn't see which are left
    }

    IManageHost& m_host;
};

} // namespace

void JoinGivePresets()
{
    AddManageFeature<CGivePresets>();
}
