#include "Products/Mirell/Shell/Services.h"

#include "Products/Mirell/Shell/IApplication.h"

#include <gtest/gtest.h>

namespace {

std::string s_log;
CServices s_services;

template<char Name, class Needs = void>
struct Logged {
    explicit Logged(IApplication&)
    {
        if constexpr (!std::is_void_v<Needs>)
            EXPECT_TRUE(Service<Needs>(s_services));
        s_log += Name;
    }
    ~Logged()
    {
        if constexpr (!std::is_void_v<Needs>)
            EXPECT_TRUE(Service<Needs>(s_services));
        s_log += char(std::tolower(Name));
    }
};

struct NoApplication final : IApplication {
    ModeRegistry& GetModeRegistry() override { std::abort(); }
    CDataManager& GetDataManager() override { std::abort(); }
    const orv::LockedRefPtr<orv::CGlobalOptions>& GetGlobalOptions() const override { std::abort(); }
    std::shared_ptr<orv::COptions> GetOptions() const override { return {}; }
    const orv::UiPort& Port() const override { std::abort(); }
    IManageHost* OpenManageWindow(const DirEntryRefCountPtr&) override { return nullptr; }
    CModeFrameWnd* ShowFiles(const CDirRefTable&, AppMode) override { return nullptr; }
    std::shared_ptr<CAssociatedModes> CreateViewGroup() override { return {}; }
    void CloseAll() override { }
    void Restart() override { }
};

TEST(Services, StartWhenTheirTimeComesAndStopBeforeWhatTheyNeed)
{
    using Needed = Logged<'C'>;
    AddService<Logged<'A', Needed>>(ServiceStart::AfterFirstPaint, s_services);
    AddService<Logged<'B'>>(ServiceStart::BeforeWindows, s_services);
    AddService<Needed>(ServiceStart::OnDemand, s_services);
    AddService<Logged<'D'>>(ServiceStart::OnDemand, s_services);

    NoApplication application;
    for (const ServiceStart now : {ServiceStart::BeforeWindows, ServiceStart::AfterFirstPaint}) {
        while (s_services.StartNext(application, now)) { }
        s_log += ' ';
    }
    s_services.StopAll();
    EXPECT_EQ(s_log, "B CA acb");
    EXPECT_FALSE(Service<Logged<'D'>>(s_services));
}

TEST(Services, RestAsLongAsAnybodyWantsIt)
{
    struct Busy {
        explicit Busy(IApplication&) { }
        void SetPaused(bool paused) { log += paused ? 'p' : 'g'; }
        std::string log;
    };
    CServices services;
    NoApplication application;
    AddService<Busy>(ServiceStart::AfterFirstPaint, services);
    services.SetPaused(true);
    services.StartNext(application, ServiceStart::AfterFirstPaint);
    services.SetPaused(true);
    services.SetPaused(false);
    EXPECT_EQ(Service<Busy>(services)->log, "p");
    services.SetPaused(false);
    EXPECT_EQ(Service<Busy>(services)->log, "pg");
}

} // namespace
