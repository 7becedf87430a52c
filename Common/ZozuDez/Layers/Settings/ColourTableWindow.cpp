// The settings window of a colour table: a choice of those that were used lately.
#include "Common/PImage/Colour/RecentLUTs.h"
#include "Common/PImage/Effects/Colour/CColourCube.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/UIControls/Presets/LUTFileDialogs.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Layers/Settings/SettingsWindows.h"

#include <QComboBox>
#include <QDateTime>
#include <QGridLayout>
#include <QPushButton>
#include <QSet>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

using Table = CAdjustmentLayerColorLUTSettings;

QString LabelOf(const QString& path)
{
    const QString name = GetFileNamePart(path);
    return ToDisplayName(name.left(name.lastIndexOf(u'.')));
}

class CColourTableChoice : public QWidget {
public:
    explicit CColourTableChoice(SettingsWindow& window)
        : m_window(window)
    {
        m_choice->setAccessibleName(Str(45150, "Choose a LUT"));
        m_choice->setPlaceholderText(Str(45150, "Choose a LUT"));
        m_choice->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        QToolButton* check = IconButton(u"arrow-repeat"_s, Str(146017, "Look for the files again"));
        QPushButton* load = PushButton(Str(8895, "Load LUTs…").remove(u'&'));
        auto* grid = new QGridLayout(this);
        grid->setContentsMargins(0, 0, 0, 0);
        grid->setSpacing(6);
        grid->addWidget(m_choice, 0, 0);
        grid->addWidget(check, 0, 1);
        grid->addWidget(load, 1, 0, Qt::AlignLeft);

        connect(m_choice, &QComboBox::activated, this, [this] {
            if (const QString path = m_choice->currentData().toString(); path != m_window.Settings<Table>().m_filePath)
                Use(path);
        });
        connect(check, &QToolButton::clicked, this, &CColourTableChoice::FindMissingFiles);
        connect(load, &QPushButton::clicked, this, &CColourTableChoice::AskForFiles);
        window.OnShow([this] { Fill(); });
        FindMissingFiles();
    }

private:
    // The layer's own table is always there: it travels in the document.
    void Fill()
    {
        const Table& table = m_window.Settings<Table>();
        QStringList paths;
        for (const RecentLUTInfo& entry : ReadRecentLUTs().entries)
            if (!m_missing.contains(entry.filename))
                paths << entry.filename;
        if (table.m_table && !paths.contains(table.m_filePath))
            paths << table.m_filePath;
        std::ranges::stable_sort(paths, {}, [](const QString& path) { return LabelOf(path).toCaseFolded(); });
        m_choice->clear();
        for (const QString& path : paths)
            m_choice->addItem(path.isEmpty() ? table.m_title : LabelOf(path), path);
        m_choice->setCurrentIndex(table.m_table ? int(paths.indexOf(table.m_filePath)) : -1);
    }

    void FindMissingFiles()
    {
        m_checker.Run([this, list = ReadRecentLUTs()](const std::stop_token& stop) {
            QSet<QString> missing;
            for (const RecentLUTInfo& entry : list.entries) {
                if (stop.stop_requested())
                    return;
                if (!FileExists(entry.filename))
                    missing << entry.filename;
            }
            QMetaObject::invokeMethod(this, [this, missing] {
                if (std::exchange(m_missing, missing) != missing)
                    Fill();
            });
        });
    }

    void Use(const QString& path)
    {
        const QPointer<QWidget> self(this); // the layer may go while a dialog is open
        bool forgets = false;
        const std::shared_ptr<const ColorLUT> read = LoadLUTFile(window(), path, &forgets);
        if (forgets) {
            RecentLUTList list = ReadRecentLUTs();
            std::erase_if(list.entries, [&](const RecentLUTInfo& entry) { return entry.filename == path; });
            WriteRecentLUTs({list.entries});
        }
        if (!self)
            return;
        if (!read)
            return Fill();
        m_window.Apply<Table>([&](Table& table) {
            table.SetTable(CColourCube::FromData(read->size, read->values));
            table.m_title = read->title;
            table.m_filePath = path;
        });
        m_window.EndEdit();
    }

    void AskForFiles()
    {
        const QPointer<QWidget> self(this);
        const QStringList paths = BrowseForFiles(window(),
            {.title = Str(45150, "Choose a LUT"),
                .kinds = u"%1 (*.cube *.3dl *.CUBE *.3DL);;%2 (*.cube *.CUBE);;%3 (*.3dl *.3DL)"_s.arg(
                    Str(45152, "All LUT files"), Str(45153, "Cube LUT files"), Str(45154, "3DL LUT files")),
                .folder = FindLUTFolder()});
        if (paths.isEmpty() || !self)
            return;
        for (const QString& path : paths) {
            AddRecentLUT({LabelOf(path), path, QDateTime::currentSecsSinceEpoch()});
            m_missing.remove(path);
        }
        Use(std::ranges::min(paths, {}, [](const QString& path) { return LabelOf(path).toCaseFolded(); }));
        if (self && paths.size() > 1)
            MirellMessageBox(
                window(), Str(45147, "These LUT files were loaded."), MessageButtons::Ok, MessageIcon::Information);
    }

    SettingsWindow& m_window;
    QComboBox* m_choice = new QComboBox;
    QSet<QString> m_missing;
    CancellableTaskRunner m_checker; // last: its tasks post to this object
};

} // namespace

void BuildColourTable(SettingsWindow& window)
{
    window.Add(new CColourTableChoice(window));
}

} // namespace orv
