// CDevelopSession: the picture that is being developed, its settings, and the steps that led to them. No widgets.
//
//     session.Preview(params);   // while the hand moves
//     session.Commit(name);      // what was previewed becomes one step
//
// Settings are a small value, so a step simply keeps all of them. The history goes on across a save.
#pragma once

#include "Common/Metadata/ShotInfo.h"
#include "Common/PImage/Develop/Geometry/CDevelopGeometryMapper.h"
#include "Common/PImage/Develop/Settings/RawDefaults.h"
#include "Common/ZozuDez/Develop/CSnapshotController.h"

namespace orv {

struct DevelopPicture {
    CDIBPtr source;                                    // undeveloped; nobody writes into it
    std::shared_ptr<const RAWRenderSettings> raw = {}; // when it holds a sensor's values
    QString settings = {};                             // as they are stored
    QStringList snapshots = {};
    ShotInfo shot = {};
    AutoLensCorrectionParams lens = {}; // the profile for that shot, as far as one is known
    bool alwaysCorrectsLens = false;
    bool showsSettings = true; // else the file doesn't have them yet: the program was killed while it saved
};

// Whether nothing would be lost if one took the place of the other; IsEqual passes over some stored values.
[[nodiscard]] bool AreStoredAlike(const CDevelopParams& a, const CDevelopParams& b);

class CDevelopSession final : public QObject {
    Q_OBJECT

public:
    struct Step {
        QString name;
        CDevelopParams params; // afterwards
    };

    bool Open(DevelopPicture picture); // false: its settings can't be read, and it has the defaults
    void Close() { Open({}); }

    [[nodiscard]] bool IsOpen() const { return bool(m_picture.source); }
    [[nodiscard]] bool IsRaw() const { return bool(m_picture.raw); }
    [[nodiscard]] bool IsGrey() const { return m_isGrey; }
    [[nodiscard]] const DevelopPicture& GetPicture() const { return m_picture; }
    [[nodiscard]] CDevelopGeometryMapper GetMapper(DevelopGeometry::Cropping cropping = {}) const; // of an open one

    [[nodiscard]] const CDevelopParams& GetParams() const { return m_params; }
    [[nodiscard]] const CDevelopParams& GetLoadedParams() const { return m_loaded; }
    [[nodiscard]] const CDevelopParams& GetDefaults() const { return m_defaults; }
    void ReloadDefaults(); // the person has changed those of RAW files

    enum class Merge { No, WithSameName };
    void Preview(CDevelopParams params);                       // the crop follows when the picture is turned or bent
    void Commit(const QString& name, Merge merge = Merge::No); // nothing when nothing differs
    void Apply(const CDevelopParams& from, DevelopGroupSelection groups, const QString& name);
    [[nodiscard]] bool IsSettled() const { return m_isSettled; }
    void Settle(); // commits what a control has left half done

    [[nodiscard]] const std::vector<Step>& GetSteps() const { return m_steps; } // the first is the opening
    [[nodiscard]] int GetPosition() const { return m_position; }
    [[nodiscard]] bool CanUndo() const { return m_position > 0; }
    [[nodiscard]] bool CanRedo() const { return m_position + 1 < int(m_steps.size()); }
    void GoToStep(int position);
    void Undo();
    void Redo() { GoToStep(m_position + 1); }

    [[nodiscard]] CSnapshotController& Snapshots() { return m_snapshots; }
    bool ApplySnapshot(const QString& name); // false: it can't be read, and all stays as it is

    [[nodiscard]] bool HasUnsavedSettings() const { return !m_isSettled || m_isUnsaved; }
    [[nodiscard]] bool IsModified() const { return HasUnsavedSettings() || m_snapshots.IsModified(); }
    void MarkSaved();

Q_SIGNALS:
    void Opened(); // or closed; before the other two
    void Changed();
    void Settling(); // who still waits for the end of typing gives what there is
    void Settled();  // after Changed; the steps or what is saved may differ too

private:
    void Announce();

    DevelopPicture m_picture;
    bool m_isGrey = false;
    CDevelopParams m_params, m_loaded, m_saved, m_defaults;
    std::vector<Step> m_steps{1};
    int m_position = 0;
    bool m_isSettled = true, m_mayMerge = false;
    bool m_isUnsaved = false;
    CSnapshotController m_snapshots;
};

} // namespace orv
