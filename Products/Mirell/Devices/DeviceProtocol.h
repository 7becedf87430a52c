// What a program and its orv-device tell each other: one question at a time, packed as CPacket does it.
//
// The drivers of cameras and scanners run in that process. While one works, the helper says so several times a second;
// one that is silent for long hangs, and is killed.
#pragma once

#include <cstdint>

namespace orv {

constexpr int DeviceSocket = 3; // open when the helper is born

enum class DeviceCall : uint32_t {
    Stop, // what goes on: the only one that may come before the answer, and has none of its own

    // Cameras and phones. Folders are absolute; names are the device's own bytes.
    FindCameras,  // the path of a module that knows them, or nothing -> count, then model and port of each that is
                  // connected
    OpenCamera,   // model, port; the module's path, or nothing
    ListFolder,   // folder, 1: ask the device again -> count, then DeviceItem, name and label of each
    ReadPart,     // folder, name, offset, size -> the bytes, fewer at the end
    ReadFile,     // folder, name, DeviceFileKind; the open file that gets it
    DeleteFile,   // folder, name
    DeleteFolder, // the folder that holds it, name; it must be empty

    // Scanners
    FindScanners, // -> count, then name, maker and model, kind of each
    OpenScanner,  // name -> as GetOptions
    GetOptions,   // -> count, then ScannerOption with its texts and limits
    SetOption,    // index, ScannerValueKind, value -> 1 when others have changed, too
    Scan,         // the open file that gets the rows -> ScannedPage
    EndScan,      // no more pages
};

enum class DeviceAnswer : uint32_t {
    Working, // done, total: bytes or items; 0 when it isn't known
    Result,  // int32: 0 or errno; text of the driver; then what the call promises
};

// Beside errno, for what people can do something about.
constexpr int DeviceIsTaken = 20001;      // another program holds it
constexpr int DeviceIsLocked = 20002;     // the phone wants its owner
constexpr int DeviceDriverFailed = 20003; // it crashed or hangs
constexpr int DeviceFileIsLarge = 20007;  // to be looked at in its place
constexpr int ScannerIsJammed = 20004, ScannerIsEmpty = 20005, ScannerIsOpen = 20006;

struct DeviceItem {
    uint64_t size = 0;
    int64_t modified = 0; // seconds since 1970; 0: not known
    uint32_t isFolder = 0;
    uint32_t isProtected = 0;
};

enum class DeviceFileKind : uint32_t { Whole, Thumbnail };

enum class ScannerValueKind : uint32_t { Switch, Whole, Fraction, Text, Button, Group };

struct ScannerOption {
    uint32_t index = 0;
    ScannerValueKind kind = ScannerValueKind::Switch;
    uint32_t unit = 0;       // as the drivers count them: 1 pixels, 3 millimetres, 4 dots per inch, 5 per cent
    uint32_t isActive = 0;   // makes sense with the others as they are
    uint32_t isSettable = 0; // from here, not with a key on the scanner
    uint32_t isAdvanced = 0;
    uint32_t count = 0; // of values: tables, such as a curve, have many
    uint32_t hasRange = 0;
    double minimum = 0, maximum = 0, step = 0;
    double value = 0; // of a switch or a number
    // Follow: name, title, description, the text that is the value; count and texts or numbers to choose from
};

// Rows of a whole number of bytes, one after the other, the first at the top. 16 bits as this machine has them.
struct ScannedPage {
    uint32_t width = 0, height = 0;
    uint32_t channels = 0; // 1 or 3
    uint32_t bits = 0;     // 1, 8, 16; with 1 a set bit is black
    uint32_t bytesPerRow = 0;
    uint32_t mayHaveMore = 0; // from a feeder
    double resolution = 0;    // dots per inch; 0: not known
};

} // namespace orv
