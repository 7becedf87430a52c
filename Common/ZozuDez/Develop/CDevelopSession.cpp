#include "Common/ZozuDez/Develop/CDevelopSession.h"

#include "Common/PImage/CDIB.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Develop/DevelopCrop.h"

namespace orv {

namespace {

constexpr size_t MostSteps = 1000;

bool IsSame(const DevelopGroups& a, const DevelopGroups& b)
{
    return a == b;
}

// The colour table aside, whose text has megabytes: IsEqual looks at all of it.
QString StoredValues(const CDevelopParams& params)
{
    return SerializeDevelopParams(params, ~DevelopGroupSelection{DevelopGroup::LUT});
}

} // namespace

bool AreStoredAlike(const CDevelopParams& a, const CDevelopParams& b)
{
    return IsSame(a, b) || (a.IsEqual(&b) && StoredValues(a) == StoredValues(b));
}

bool CDevelopSession::Open(DevelopPicture picture)
{
    m_picture = std::move(picture);
    m_isGrey = IsOpen() && (IsRaw() ? m_picture.raw->channelCount == 1 : m_picture.source->IsGrayscale());
    m_params = m_defaults = GetDevelopDefaults(IsRaw());
    const bool isRead = m_picture.settings.isEmpty() || DeserializeDevelopParams(m_picture.settings, m_params);
    m_loaded = m_params;
    m_saved = m_picture.showsSettings ? m_params : m_defaults;
    m_steps = {{Str(150000, "Opened"), m_params}};
    m_position = 0;
    m_mayMerge = false;
    m_snapshots.ReplaceSnapshots(m_picture.snapshots);
    Q_EMIT Opened();
    Announce();
    if (m_picture.alwaysCorrectsLens && isRead
        && IsOnlyTurned(m_params, m_defaults)) { // a step, since the file doesn't have it yet
        CDevelopParams params = m_params;
        params.LensDistortion.Active = params.LensDistortion.IsAutoCorrectionEnabled = true;
        params.LensDistortion.Auto = m_picture.lens;
        Apply(params, {DevelopGroup::LensDistortion}, Str(150174, "Lens correction"));
    }
    return isRead;
}

CDevelopGeometryMapper CDevelopSession::GetMapper(DevelopGeometry::Cropping cropping) const
{
    return {DevelopGeometry(m_params, IsRaw() ? m_picture.raw->orientation : SensorOrientation(), cropping),
        m_picture.source->GetSize()};
}

void CDevelopSession::ReloadDefaults()
{
    Settle(); // a number may be half typed, and what is announced counts as settled
    m_defaults = GetDevelopDefaults(IsRaw());
    Announce();
}

void CDevelopSession::Preview(CDevelopParams params)
{
    if (!IsOpen() || IsSame(params, m_params))
        return;
    if (params.Perspective == m_params.Perspective) // what was upright stays so
        params.Perspective.Turn(QuarterTurns(params) - QuarterTurns(m_params));
    if (params.Crop == m_params.Crop && MovesOutline(m_params, params))
        params.Crop = CarryCrop(m_steps[m_position].params, params, m_picture);
    m_params = std::move(params);
    m_isSettled = false;
    Q_EMIT Changed();
}

void CDevelopSession::Commit(const QString& name, Merge merge)
{
    if (m_isSettled)
        return;
    if (!IsSame(m_params, m_steps[m_position].params)) {
        const bool merges = merge == Merge::WithSameName && m_mayMerge && m_steps[m_position].name == name;
        m_steps.resize(size_t(m_position) + !merges);
        m_steps.push_back({name, m_params});
        if (m_steps.size() > MostSteps)
            m_steps.erase(m_steps.begin() + 1);
        m_position = int(m_steps.size()) - 1;
        m_mayMerge = merge == Merge::WithSameName;
        m_snapshots.ClearCurrentSnapshot();
    }
    Announce();
}

void CDevelopSession::Apply(const CDevelopParams& from, DevelopGroupSelection groups, const QString& name)
{
    if (!IsOpen())
        return;
    Settle();
    CDevelopParams params = m_params;
    TakeGroups(params, from, groups);
    if (!groups.Has(DevelopGroup::Crop)) {
        if (MovesOutline(m_params, params))
            params.Crop = CarryCrop(m_params, params, m_picture);
    } else if (MovesOutline(from, params)) { // else it comes with the one that it was made for
        FitCropTo(params, m_picture);
    }
    m_params = std::move(params);
    m_isSettled = false;
    Commit(name);
}

void CDevelopSession::Settle()
{
    Q_EMIT Settling();
    Commit(Str(150001, "Change of settings"));
}

void CDevelopSession::GoToStep(int position)
{
    if (position < 0 || position >= int(m_steps.size()))
        return;
    m_params = m_steps[m_position = position].params;
    m_mayMerge = false;
    m_snapshots.ClearCurrentSnapshot();
    Announce();
}

void CDevelopSession::Undo()
{
    Settle();
    GoToStep(m_position - 1);
}

bool CDevelopSession::ApplySnapshot(const QString& name)
{
    const Snapshot* snapshot = m_snapshots.Find(name);
    CDevelopParams params = m_defaults;
    if (!snapshot || !DeserializeDevelopParams(snapshot->settings, params))
        return false;
    Apply(params, DevelopGroupSelection::All(), Str(150002, "Snapshot “%1”").arg(name));
    m_snapshots.SelectSnapshot(name);
    return true;
}

void CDevelopSession::MarkSaved()
{
    m_saved = m_params;
    m_mayMerge = m_isUnsaved = false; // undo can come back to what was saved
    m_snapshots.MarkSaved();
    Q_EMIT Settled();
}

void CDevelopSession::Announce()
{
    m_isSettled = true;
    m_isUnsaved = !AreStoredAlike(m_params, m_saved);
    Q_EMIT Changed();
    Q_EMIT Settled();
}

} // namespace orv
