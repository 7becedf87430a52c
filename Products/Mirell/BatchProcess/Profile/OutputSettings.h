// The settings of a profile that say where and how the results are written, by their keys in the profile's output.
#pragma once

#include "Common/ZozuDez/Filters/FilterDescription.h"

namespace OutputKey {
inline constexpr auto Destination = ".DestinationFolder.Option@name", Folder = ".DestinationFolder.SpecificFolder@name",
                      HasSubfolder = ".DestinationFolder.CreateSubFolder@value",
                      Subfolder = ".DestinationFolder.CreateSubFolder@name", Naming = ".FileNames.Option@name",
                      Template = ".FileNames.Template@name", NumbersAreDigits = ".FileNames.Template@numbers",
                      FirstNumber = ".FileNames.Template@start", Format = ".ImageFileFormat.Format@format",
                      FormatOptions = ".ImageFileFormat.Format@settings", Depth = ".ImageFileFormat.PixelFormat@name",
                      Metadata = ".Metadata@value", KeepsDate = ".Other@PreserveModifiedDate",
                      KeepsCatalogData = ".Other@CopyDatabaseInfo", Existing = ".Other@OutputExistOption";
}

// Of OutputKey::Metadata.
inline constexpr int MetadataFlag = 1, SoundFlags = 2 | 4;

enum class BatchDestination { BesideSources = 2, ChosenFolder = 3 };
enum class BatchNaming { KeepNames = 4, FromTemplate = 5 };
enum class BatchExisting { Ask = 6, Skip = 7, Replace = 8, Rename = 9 };

[[nodiscard]] const orv::FilterDescription& GetOutputSettings(); // no page: rows for the document alone
