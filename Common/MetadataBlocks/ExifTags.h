// The tags of EXIF blocks, by the standard's names.
#pragma once

#include <cstdint>

namespace ExifTag {

inline constexpr uint16_t ImageDescription = 270, Make = 271, Model = 272, Orientation = 274, XResolution = 282,
                          YResolution = 283, ResolutionUnit = 296, Software = 305, DateTime = 306, Artist = 315,
                          Copyright = 33432, ExposureTime = 33434, FNumber = 33437, IsoSpeedRatings = 34855,
                          RecommendedExposureIndex = 34866, DateTimeOriginal = 36867, DateTimeDigitized = 36868,
                          ComponentsConfiguration = 37121, ApertureValue = 37378, SubjectDistance = 37382,
                          FocalLength = 37386, MakerNote = 37500, UserComment = 37510, SubSecTime = 37520,
                          SubSecTimeOriginal = 37521, ColorSpace = 40961, PixelXDimension = 40962,
                          PixelYDimension = 40963, LensModel = 42036, DngPrivateData = 50740;

} // namespace ExifTag
