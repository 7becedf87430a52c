// Exports the picture that is open in a window as it is seen there.
#pragma once

class DirEntryRefCountPtr;
class IViewerHost;

void JoinExportOfOpenPictures(); // from Edit and Develop, saved or not

// With a snapshot or automatic levels, which no file has. False: what is seen is the file.
bool ExportFromView(IViewerHost& host, const DirEntryRefCountPtr& file);
[[nodiscard]] int GetShownPage(IViewerHost& host); // of several, the one that is seen in View
