#include "Common/PImage/Develop/Lenses/LensDatabase.h"

#include "Common/PImage/Develop/Settings/DevelopText.h"

#include <lensfun/lensfun.h>

#include <mutex>

namespace orv {

namespace {

// A search writes its scores into the database.
template<typename Work>
auto WithDatabase(const Work& work)
{
    static std::mutex s_lock;
    static const lfDatabase* const s_database = [] {
        auto* database = new lfDatabase; // for good
        if (database->Load() != LF_NO_ERROR)
            qWarning("the lens database can't be read");
        return database;
    }();
    const std::scoped_lock lock(s_lock);
    return work(*s_database);
}

template<typename Item>
std::vector<const Item*> Listed(const Item* const* list)
{
    std::vector<const Item*> items;
    for (; list && *list; ++list)
        items.push_back(*list);
    return items;
}

template<typename Item>
std::vector<const Item*> Found(const Item** list)
{
    auto items = Listed<Item>(list);
    lf_free(list);
    return items;
}

QStringList Sorted(QStringList names)
{
    names.removeDuplicates();
    names.sort(Qt::CaseInsensitive);
    return names;
}

// Without blanks, signs and case.
QString Plain(const QString& name)
{
    return name.toLower().removeIf([](QChar letter) { return !letter.isLetterOrNumber(); });
}

// Files and database differ in how much of a maker's name they give, and in whether a model's name repeats it.
const lfCamera* FindCamera(const lfDatabase& database, const QString& maker, const QString& model)
{
    const QString firstWord = Plain(maker.section(u' ', 0, 0, QString::SectionSkipEmpty));
    const auto bare = [&](const QString& name) { return Plain(name).remove(firstWord); };
    if (firstWord.isEmpty() || model.isEmpty())
        return nullptr;
    const lfCamera* found = nullptr;
    for (const lfCamera* camera : Listed(database.GetCameras()))
        if (Plain(QString::fromUtf8(camera->Maker)).contains(firstWord)
            && bare(QString::fromUtf8(camera->Model)) == bare(model)
            && (!found || (found->Variant && !camera->Variant)))
            found = camera;
    return found;
}

// Those measured on a sensor of the camera's size come first.
std::vector<const lfLens*> LensesOf(const lfDatabase& database, const lfCamera& camera)
{
    QByteArrayList mounts{camera.Mount};
    if (const lfMount* mount = database.FindMount(camera.Mount))
        for (const char* other : Listed<char>(mount->Compat))
            mounts << other;
    std::vector<const lfLens*> lenses = Listed(database.GetLenses());
    std::erase_if(lenses, [&](const lfLens* lens) {
        return lens->CropFactor > camera.CropFactor * 1.04F
            || std::ranges::none_of(Listed<char>(lens->Mounts), [&](const char* one) { return mounts.contains(one); });
    });
    std::ranges::stable_sort(lenses, std::greater(), &lfLens::CropFactor);
    return lenses;
}

const lfLens* FindLens(const lfDatabase& database, const lfCamera& camera, const QString& name)
{
    const std::vector<const lfLens*> lenses = LensesOf(database, camera);
    const QString wanted = Plain(name);
    for (const lfLens* lens : lenses)
        if (Plain(QString::fromUtf8(lens->Model)) == wanted)
            return lens;
    // The mounts of fixed lenses begin with a small letter. The others of such a mount are the lens with converters.
    if (QChar::isLower(uchar(camera.Mount[0])) && !lenses.empty())
        return *std::ranges::min_element(lenses, {}, [](const lfLens* lens) { return qstrlen(lens->Model); });

    // Cameras leave out the maker. A name like "18-55mm f/3.5-5.6" fits many lenses, and so none.
    const bool isVague = std::ranges::all_of(
        wanted, [](QChar letter) { return letter.isDigit() || letter == u'm' || letter == u'f'; });
    const lfLens* only = nullptr;
    if (!wanted.isEmpty())
        for (const lfLens* lens : Found(database.FindLenses(&camera, nullptr, name.toUtf8().constData()))) {
            if (only && (isVague || lens->Score >= only->Score) && qstrcmp(lens->Model, only->Model) != 0)
                return nullptr;
            only = only ? only : lens;
        }
    constexpr int certain = 50; // of 100
    return only && only->Score >= certain ? only : nullptr;
}

void TakeFormulas(const lfLens& lens, AutoLensCorrectionParams& profile)
{
    using Distortion = AutoLensCorrectionParams::DistortionModel;
    using Fringes = AutoLensCorrectionParams::TCAModel;
    const auto focalLength = float(profile.m_focalLength > 0 ? profile.m_focalLength : lens.MinFocal);
    if (profile.m_focalLength <= 0 && lens.MinFocal != lens.MaxFocal)
        return; // a zoom bends differently at each end
    if (lfLensCalibDistortion bend{}; lens.InterpolateDistortion(focalLength, bend)) {
        profile.m_distortionModel = bend.Model == LF_DIST_MODEL_POLY3 ? Distortion::Poly3
            : bend.Model == LF_DIST_MODEL_POLY5                       ? Distortion::Poly5
            : bend.Model == LF_DIST_MODEL_PTLENS                      ? Distortion::PTLens
                                                                      : Distortion::None;
        std::copy_n(bend.Terms, 3, profile.m_distortionTerms.begin());
    }
    if (lfLensCalibTCA fringes{}; lens.InterpolateTCA(focalLength, fringes)) {
        profile.m_tcaModel = fringes.Model == LF_TCA_MODEL_LINEAR ? Fringes::Linear
            : fringes.Model == LF_TCA_MODEL_POLY3                 ? Fringes::Poly3
                                                                  : Fringes::None;
        std::copy_n(fringes.Terms, 6, profile.m_tcaTerms.begin());
    }
}

} // namespace

QStringList GetCameraMakers()
{
    return WithDatabase([](const lfDatabase& database) {
        QStringList names;
        for (const lfCamera* camera : Listed(database.GetCameras()))
            names << QString::fromUtf8(camera->Maker);
        return Sorted(names);
    });
}

QStringList GetCameraModels(const QString& maker)
{
    return WithDatabase([&](const lfDatabase& database) {
        QStringList names;
        for (const lfCamera* camera : Listed(database.GetCameras()))
            if (QString::fromUtf8(camera->Maker).contains(maker, Qt::CaseInsensitive))
                names << QString::fromUtf8(camera->Model);
        return Sorted(names);
    });
}

QStringList GetLensesOfCamera(const QString& maker, const QString& model)
{
    return WithDatabase([&](const lfDatabase& database) {
        QStringList names;
        if (const lfCamera* camera = FindCamera(database, maker, model))
            for (const lfLens* lens : LensesOf(database, *camera))
                names << QString::fromUtf8(lens->Model);
        return Sorted(names);
    });
}

bool LookUpLensProfile(AutoLensCorrectionParams& profile)
{
    profile.m_distortionModel = {};
    profile.m_distortionTerms = {};
    profile.m_tcaModel = {};
    profile.m_tcaTerms = {};
    return WithDatabase([&](const lfDatabase& database) {
        const lfCamera* camera = FindCamera(database, profile.m_cameraMaker, profile.m_cameraModel);
        if (!camera)
            return false;
        profile.m_cameraMaker = QString::fromUtf8(camera->Maker);
        profile.m_cameraModel = QString::fromUtf8(camera->Model);
        const lfLens* lens = FindLens(database, *camera, profile.m_lensModel);
        if (!lens) // a name of before it was renamed
            lens = FindLens(database, *camera, CorrectLensName(profile.m_lensModel));
        if (!lens)
            return false;
        profile.m_lensMaker = QString::fromUtf8(lens->Maker);
        profile.m_lensModel = QString::fromUtf8(lens->Model);
        // The formulas' unit is half the short side of the sensor on which the lens was measured.
        profile.m_autoScale = std::hypot(1.0, lens->AspectRatio) * lens->CropFactor / camera->CropFactor;
        TakeFormulas(*lens, profile);
        return true;
    });
}

void TakeLensChoice(const AutoLensCorrectionParams& theirs, AutoLensCorrectionParams& own)
{
    own.m_doTCA = theirs.m_doTCA;
    if (!own.m_lensModel.isEmpty() || own.m_cameraModel != theirs.m_cameraModel)
        return;
    own.m_lensModel = theirs.m_lensModel;
    LookUpLensProfile(own);
}

} // namespace orv
