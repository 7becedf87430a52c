// CModuleServices: what a running command of a plug-in module may ask of the program. See orv_sharing.h.
//
// Made by the window's thread, used by the thread of the call. Windows are reached through the port.
#pragma once

#include "Common/Codecs/orv_sharing.h"
#include "Common/Platform/CTemporaryFolder.h"
#include "Common/Threads/UiPort.h"

#include <mutex>
#include <set>
#include <stop_token>

class CDataManager;
class DirEntryRefCountPtr;
class IBrowser;

class CModuleServices {
public:
    CModuleServices(IBrowser& browser, const orv::UiPort& port, std::shared_ptr<std::stop_source> stop);
    ~CModuleServices();

    // A web page has led back to the program. False, and it is forgotten, when no command runs that could want it: any
    // page can do that.
    static bool TakeReturnedText(const QString& text);

    std::function<void(int done, int total)> OnStep; // from the call's thread

    [[nodiscard]] const orv_services& GetTable() const { return m_table; }

private:
    [[nodiscard]] DirEntryRefCountPtr GetEntry(const char* path) const;
    int GetPixels(const char* path, orv_pixels& pixels) const;
    int GetThumbnail(const char* path, orv_pixels& pixels) const;
    int GetValue(const char* path, const QString& field, orv_value& value) const;
    int SetValue(const char* path, const QString& field, const orv_value& value) const;
    int SelectItems(orv_selection& selection) const;
    int ConvertFile(const char* path, QSize box, std::string& copy);

    static inline std::mutex s_lock; // guards both
    static inline std::set<const CModuleServices*> s_running;
    static inline std::string s_returned;

    IBrowser& m_browser; // only through the port
    CDataManager& m_data;
    const orv::UiPort m_port;
    const std::shared_ptr<std::stop_source> m_stop;
    std::unique_ptr<orv::CTemporaryFolder> m_copies, m_secretCopies;
    int m_copyCount = 0;
    orv_services m_table{};
};
