// CFaceModels: the loaded networks, lent to one thread at a time, and let go when nobody has needed them for a while.
//
//     if (const auto detector = m_pModels->Borrow())
//         faces = detector->DetectFaces(page, cancelled);
#pragma once

#include "Common/Faces/FaceData.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/Vision/IFaceNetworks.h"

#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

struct DetectedFace {
    ORVCore::CRectRelative box; // a square, as far as the picture goes
    orv::FoundFace found;       // for GetFaceDescriptor
};

// One thread at a time.
class CFaceDetection {
public:
    explicit CFaceDetection(std::shared_ptr<orv::IFaceNetworks> networks)
        : m_networks(std::move(networks))
    {
    }
    // Of a picture with 24 bits, the surest first. IVision::Stopped when it was cancelled: that is at once, though a
    // network can't be stopped amid a pass, which takes seconds on a busy machine. It is of no use afterwards.
    orv::Result<std::vector<DetectedFace>> DetectFaces(const orv::CDIBPtr& page, const Cancelled& cancelled);
    orv::Result<orv::FaceDescriptor> GetFaceDescriptor(const orv::CDIBPtr& page, const DetectedFace& face);

    [[nodiscard]] bool IsUsable() const { return m_networks != nullptr; }

private:
    std::shared_ptr<orv::IFaceNetworks> m_networks; // with the pass that nobody waits for any more
};

class CFaceModels {
public:
    explicit CFaceModels(std::function<void()> problemChanged);
    ~CFaceModels();

    // Loads what isn't there. Null: it was cancelled, or GetProblem says why.
    std::shared_ptr<CFaceDetection> Borrow(const Cancelled& cancelled = {});
    [[nodiscard]] QString GetProblem() const; // for people; looks whether the files are there, never loads them

    static constexpr std::chrono::seconds IdleTime{30};

private:
    void GiveBack(std::unique_ptr<CFaceDetection> detection);
    void LetGoWhenIdle(const std::stop_token& quit);
    void SetProblem(const QString& problem);

    const std::function<void()> m_problemChanged;
    mutable std::mutex m_lock; // guards what follows
    QString m_problem;         // of the last attempt to load them
    std::vector<std::unique_ptr<CFaceDetection>> m_free;
    std::chrono::steady_clock::time_point m_lastUse;
    std::condition_variable_any m_changed;
    std::jthread m_watch; // last; while some are free
};
