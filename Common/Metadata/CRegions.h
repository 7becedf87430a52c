// CRegions: the faces that are marked in a picture's metadata, by us or by another program.
#pragma once

#include <QSize>
#include <QString>

#include <functional>
#include <vector>

class CMetadataList;

struct FaceRegion {
    int page = 0;
    double x = 0, y = 0, width = 0, height = 0; // left, top and size as parts of the picture
    double angle = 9999;                        // 9999: none
    double distance = 0;
    int state = -1; // how the name was assigned; of our own regions only
    bool isManual = false;
    double extra1 = 0, extra2 = 0;
    QString name;
};

class CRegions {
public:
    enum class Kind { Own = 17, Foreign = 18 };

    // The text form of fields 34 and 35: the applied-to size, then one region a line. Nothing when it can't be read.
    [[nodiscard]] static CRegions Parse(const QString& text, Kind kind);
    [[nodiscard]] QString ToText() const;

    [[nodiscard]] bool IsValid() const { return appliedWidth > 0 && appliedHeight > 0; }
    // They were made for it as it is now, perhaps in another size. `rounding`: in parts of the ratio.
    [[nodiscard]] bool HasShapeOf(QSize picture, double rounding = 0.001) const;
    void Turn(int exifOrientation); // as the picture is turned for display

    Kind kind = Kind::Own;
    int appliedWidth = 0, appliedHeight = 0; // of the picture when the regions were made
    std::vector<FaceRegion> regions;
};

// What turns an upright picture back to how a file of this orientation stores it.
constexpr int GetOrientationBack(int exifOrientation)
{
    return exifOrientation == 6 ? 8 : exifOrientation == 8 ? 6 : exifOrientation;
}

// For a file whose pixels were turned as this orientation says: what other programs marked in them, be it a face or a
// pet, stays in its place.
void TurnForeignRegions(CMetadataList& list, int exifOrientation, bool isWideNow);

// For a file whose pixels went elsewhere: ours and those of others go where `move` puts them, or go when it says no.
// What was measured on a picture of another shape than `before` stays as it is.
using RegionMove = std::function<bool(FaceRegion&)>;
void MoveRegions(CMetadataList& list, QSize before, QSize now, const RegionMove& move);
// Those of another list, measured on a picture of this size, that aren't there yet. False: there are none. Newer ones
// take the place of what had another name.
bool AddRegions(CMetadataList& list, const CMetadataList& others, QSize size, bool areNewer = false);
