// Code4: one user of tables, with his settings, the tables he has open and the last error.
//
// Each catalog connection has one; a converter or a quick look at a version makes its own. One thread at a time
// uses an engine object and its tables; separate objects are independent.
//
//     xbase::Code4 engine;
//     auto folders = engine.open("/pictures/catalog/Folder");
//     if (!folders)
//         return engine.errorCode;
//     folders->tagSelect(folders->tag("ID_TAG"));
//     for (int status = folders->top(); status == xbase::Done; status = folders->skip())
//         show(folders->field("NAME")->memo());
#pragma once

#include "Common/XBase/Data4.h"

#include <functional>
#include <memory>
#include <string>
#include <string_view>

namespace xbase {

namespace Private {
class Engine;
}

class Code4 {
public:
    Code4();
    ~Code4(); // closes what is still open
    Code4(const Code4&) = delete;
    Code4& operator=(const Code4&) = delete;

    // Settings; they count for tables opened or created afterwards.
    int accessMode = 0; // 0 shared; 1 and 2 the table to itself
    bool readOnly = false;
    bool safety = true;        // create refuses to replace a table
    bool autoOpen = true;      // open the index with the table
    bool createTemp = false;   // create makes a temporary table whatever its name
    bool lockEnforce = false;  // write only with the row's lock
    bool errOpen = false;      // report failed opens to the hook, too
    bool memoCompress = false; // accepted, without effect
    int lockAttempts = 3;      // 0 and below: 30 seconds in all
    int lockDelayMs = 1000;
    int memSizeMemo = 512; // block size of new memo files, 64 or 512
    int codePage = 127;    // mark in new tables; texts are UTF-8 whatever it says
    int uniqueDefault = DuplicateKey;
    size_t bufferBytes = 983'040; // for all tables together
    std::string tempFolder;       // empty: the system's

    // Gets every negative status: code, where (errno or 0), then what was done, the table, the system's reason.
    std::function<void(Code4*, int code, int where, const char*, const char*, const char*)> errorHook;
    int errorCode = 0; // the last failure; stays until somebody sets it to 0
    static const char* errorText(int code);

    // Rebuilding an index and rewriting a table report here every 100 ms.
    std::function<void(const char* table, int percent)> progress;

    // Null when the table can't be had: errorCode says why, and NotOpened is no error. The extension is optional.
    std::unique_ptr<Data4> open(const std::string& utf8Path);
    // A null path makes a temporary table, which never has a name on disk.
    std::unique_ptr<Data4> create(const char* utf8PathOrNull, const Field4info& fields, const Tag4info& tags);

    int closeAll();
    int optAll();

    // Locks of several whole tables: lock takes all that were added, or none and answers NotLocked.
    int lockAdd(Data4& table);
    int lock();
    void lockClear();
    int unlock(); // of every table

    // Names an expression; filters use it as NAME().
    int calcCreate(Data4& table, std::string_view text, std::string_view name);

    // Puts the table `fromBase` in the place of `toBase`, whole or not at all.
    static int replaceTable(const std::string& fromBase, const std::string& toBase);
    // Corrects the number of rows from the length of the file. NotADataFile when the rest of the header is damaged.
    static int repairHeader(const std::string& dbfPath);

    // What the headers of a table say, against the lengths of its files. Others may work with it meanwhile.
    struct Survey {
        bool isTable = false;
        uint32_t rows = 0, lostRows = 0; // that are there; that should be there too
        bool areMemosCut = false;
        uint32_t changes = 0; // another number after every change, whoever makes it
    };
    static Survey survey(const std::string& base);
    static int fillCutMemos(const std::string& base); // the lost ones are empty afterwards

    // Tells everybody who asks that this program wants the catalog to itself: a descriptor that says so until it
    // is closed, -1 when somebody else has it.
    static int claim(const std::string& dbfPath);
    static bool claimed(const std::string& dbfPath);

    [[nodiscard]] Private::Engine& engine() const { return *m_engine; } // for the engine itself

private:
    std::unique_ptr<Private::Engine> m_engine;

    template<typename Make>
    std::unique_ptr<Data4> Opened(const std::string& name, Make&& make);
};

} // namespace xbase
