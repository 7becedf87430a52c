// Services: what lives as long as the program, and belongs to no window.
//
//     void JoinFaces() { AddService<CFaceEngine>(); }             Service<CFaceEngine>()->Queue(entries);
//
// A service is any class that is made from the IApplication: its constructor starts it, its destructor stops it.
// They start in the order of their lines, and stop the other way round, after the last window and while the catalog
// and the settings are still there. One that is asked for before its time starts then; so one that asks for another in
// its constructor is stopped before that one. One with jobs or watches of its own has a SetPaused(bool), which is
// called around work that needs the catalog for itself. User-interface thread only.
#pragma once

#include <functional>
#include <memory>
#include <typeindex>
#include <vector>

class IApplication;

enum class ServiceStart {
    BeforeWindows,   // everybody waits for it at every start
    AfterFirstPaint, // or at once where no window comes
    OnDemand
};

class CServices {
public:
    using Factory = std::function<std::shared_ptr<void>(IApplication&)>;
    using Pause = void (*)(void* service, bool paused);
    void Add(std::type_index type, ServiceStart start, Factory make, Pause pause);

    // Those whose time has come, one with each call. False: there is none left.
    bool StartNext(IApplication& application, ServiceStart now);
    [[nodiscard]] void* Get(std::type_index type);
    void SetPaused(bool paused); // counts; one that starts meanwhile is paused at once
    void StopAll();

private:
    struct Entry {
        std::type_index type;
        ServiceStart start;
        Factory make; // until it is used
        Pause pause;
    };
    void Start(size_t entry);

    std::vector<Entry> m_entries;
    std::vector<std::pair<std::type_index, std::shared_ptr<void>>> m_running;
    int m_pauses = 0;
    IApplication* m_pApplication = nullptr; // from the first start to the stop
};

CServices& Services(); // those of the program

template<class T>
void AddService(ServiceStart start = ServiceStart::AfterFirstPaint, CServices& services = Services())
{
    services.Add(
        typeid(T), start, [](IApplication& application) { return std::make_shared<T>(application); },
        []([[maybe_unused]] void* service, [[maybe_unused]] bool paused) {
            if constexpr (requires(T & own) { own.SetPaused(true); })
                static_cast<T*>(service)->SetPaused(paused);
        });
}

// Null in tests and small programs, which have none, and once it has stopped.
template<class T>
[[nodiscard]] T* Service(CServices& services = Services())
{
    return static_cast<T*>(services.Get(typeid(T)));
}
