// Colour profiles on disk: the system's, the user's, and those that come with the program.
#pragma once

#include <QString>

#include <vector>

namespace orv {

inline constexpr char16_t StandardProfileName[] = u"sRGB Color Space Profile.icm";

// The first file of that name; empty when there is none.
[[nodiscard]] QString GetColorProfilePath(const QString& fileName);

[[nodiscard]] QString GetColorProfileDescription(const QString& path); // empty for what is no profile
[[nodiscard]] QString DescribeColorProfile(const QByteArray& profile); // one that comes with a picture
[[nodiscard]] bool IsPrinterProfile(const QString& path);
[[nodiscard]] bool SameColorProfile(const QString& a, const QString& b); // two files with the same content

struct ColorProfileFile {
    QString description, path;
};

// For lists to choose from, each profile once. `forPrinters`: those of printers, and sRGB.
[[nodiscard]] std::vector<ColorProfileFile> EnumerateColorProfiles(bool forPrinters = false);
[[nodiscard]] std::vector<ColorProfileFile> GetStandardColorProfiles();

} // namespace orv
