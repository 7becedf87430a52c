// make-profiles FOLDER: writes the colour profiles that come with the programs. The build runs it.
#include <lcms2.h>

#include <cstdio>
#include <string>

namespace {

void Describe(cmsHPROFILE profile, const char* text)
{
    cmsMLU* description = cmsMLUalloc(nullptr, 1);
    cmsMLUsetASCII(description, "en", "US", text);
    cmsWriteTag(profile, cmsSigProfileDescriptionTag, description);
    cmsMLUfree(description);
}

constexpr cmsCIExyY D50{0.3457, 0.3585, 1}, D65{0.3127, 0.3290, 1};

cmsHPROFILE MakeRgb(const cmsCIExyY& white, const cmsCIExyYTRIPLE& primaries, double gamma)
{
    cmsToneCurve* curve = cmsBuildGamma(nullptr, gamma);
    cmsToneCurve* const curves[]{curve, curve, curve};
    cmsHPROFILE profile = cmsCreateRGBProfile(&white, &primaries, curves);
    cmsFreeToneCurve(curve);
    return profile;
}

bool Save(cmsHPROFILE profile, const char* description, const std::string& path)
{
    Describe(profile, description);
    const bool saved = cmsSaveProfileToFile(profile, path.c_str());
    cmsCloseProfile(profile);
    if (!saved)
        std::fprintf(stderr, "%s can't be written\n", path.c_str());
    return saved;
}

} // namespace

int main(int argc, char** argv)
{
    if (argc != 2) {
        std::puts("make-profiles FOLDER");
        return 2;
    }
    const std::string folder = std::string(argv[1]) + '/';
    return Save(cmsCreate_sRGBProfile(), "sRGB IEC61966-2.1", folder + "sRGB Color Space Profile.icm")
            && Save(MakeRgb(D65, {{0.64, 0.33, 1}, {0.21, 0.71, 1}, {0.15, 0.06, 1}}, 563.0 / 256), "Adobe RGB (1998)",
                folder + "AdobeRGB1998.icc")
            && Save(MakeRgb(D50, {{0.7347, 0.2653, 1}, {0.1596, 0.8404, 1}, {0.0366, 0.0001, 1}}, 1.8), "ZezPhoto",
                folder + "ZezPhoto.icm")
            && Save(MakeRgb(D50, {{0.63, 0.34, 1}, {0.295, 0.605, 1}, {0.15, 0.075, 1}}, 1.8), "ColorMatch RGB",
                folder + "ColorMatchRGB.icc")
        ? 0
        : 1;
}
