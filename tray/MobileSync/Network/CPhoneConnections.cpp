#include "tray/MobileSync/Network/CPhoneConnections.h"

#include "tray/MobileSync/Protocol/CMobileSyncSocketHandler.h"
#include "tray/MobileSync/Protocol/CMobileSyncTaggedDataStructureHandlerFactory.h"
#include "tray/MobileSync/Protocol/Traces.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <thread>

using namespace std::chrono_literals;

struct CPhoneConnections::State {
    explicit State(std::shared_ptr<CMobileSyncSessionManager> sessions)
        : manager(std::move(sessions))
    {
    }
    ~State() { close(stop); }

    const std::shared_ptr<CMobileSyncSessionManager> manager;
    const int stop = eventfd(0, EFD_CLOEXEC); // readable for all from the stop on

    std::mutex lock; // guards the numbers
    std::condition_variable changed;
    int running = 0;
    uint64_t last = 0;
};

namespace {

constexpr std::chrono::milliseconds s_longestSilence = 2min;
constexpr int s_longestForAnswer = 10'000; // ms, until the phone takes it

class CSocket {
public:
    CSocket(int socket, int stop)
        : m_socket(socket)
        , m_stop(stop)
    {
    }
    ~CSocket() { close(m_socket); }
    CSocket(const CSocket&) = delete;
    CSocket& operator=(const CSocket&) = delete;

    enum class Event { Data, Stopped, Silence };
    [[nodiscard]] Event Wait() const
    {
        pollfd files[] = {{m_socket, POLLIN, 0}, {m_stop, POLLIN, 0}};
        int count = 0;
        do
            count = poll(files, std::size(files), static_cast<int>(s_longestSilence.count()));
        while (count < 0 && errno == EINTR);
        return count <= 0 ? Event::Silence : files[1].revents ? Event::Stopped : Event::Data;
    }

    // Nothing: the phone has ended the connection.
    [[nodiscard]] std::optional<QByteArrayView> Receive(std::vector<char>& buffer) const
    {
        const ssize_t count = recv(m_socket, buffer.data(), buffer.size(), MSG_DONTWAIT);
        if (count < 0 && (errno == EAGAIN || errno == EINTR))
            return QByteArrayView();
        return count > 0 ? std::optional(QByteArrayView(buffer.data(), count)) : std::nullopt;
    }

    [[nodiscard]] bool Send(QByteArrayView bytes) const
    {
        while (!bytes.isEmpty()) {
            const ssize_t count
                = send(m_socket, bytes.data(), static_cast<size_t>(bytes.size()), MSG_NOSIGNAL | MSG_DONTWAIT);
            if (count > 0)
                bytes = bytes.sliced(count);
            else if (pollfd file = {m_socket, POLLOUT, 0};
                     errno != EINTR && (errno != EAGAIN || poll(&file, 1, s_longestForAnswer) <= 0))
                return false;
        }
        return true;
    }

    // What the phone is still sending would else cut off the answer that is on its way.
    void Finish(std::vector<char>& buffer) const
    {
        shutdown(m_socket, SHUT_WR);
        const auto latest = std::chrono::steady_clock::now() + 1s;
        while (std::chrono::steady_clock::now() < latest) {
            pollfd file = {m_socket, POLLIN, 0};
            if (poll(&file, 1, 200) <= 0 || !Receive(buffer))
                return;
        }
    }

private:
    int m_socket, m_stop;
};

void Talk(const CSocket& socket, CMobileSyncSocketHandler& handler, std::vector<char>& buffer)
{
    while (true) {
        switch (socket.Wait()) {
        case CSocket::Event::Silence:
            return;
        case CSocket::Event::Stopped:
            handler.OnServerShutdown();
            return;
        case CSocket::Event::Data:
            const auto bytes = socket.Receive(buffer);
            if (!bytes || !handler.OnDataReceived(*bytes))
                return;
        }
    }
}

} // namespace

CPhoneConnections::CPhoneConnections(std::shared_ptr<CMobileSyncSessionManager> manager)
    : m_state(std::make_shared<State>(std::move(manager)))
{
}

CPhoneConnections::~CPhoneConnections()
{
    Stop();
}

void CPhoneConnections::Serve(int descriptor, const QHostAddress& phone)
{
    auto socket = std::make_unique<CSocket>(descriptor, m_state->stop);
    uint64_t number = 0;
    {
        const std::lock_guard guard(m_state->lock);
        if (m_state->running == Most)
            return;
        ++m_state->running;
        number = ++m_state->last;
    }
    const auto end = [](State& state) {
        const std::lock_guard guard(state.lock);
        --state.running;
        state.changed.notify_all();
    };
    try {
        std::thread([state = m_state, socket = std::move(socket), phone, number, end]() mutable {
            {
                std::vector<char> buffer(256 << 10);
                const CMobileSyncTaggedDataStructureHandlerFactory factory(state->manager, phone);
                CMobileSyncSocketHandler handler(
                    number, [&](const auto& tag, const auto& earlier) { return factory.CreateHandler(tag, earlier); },
                    [&](const QByteArray& bytes) { return socket->Send(bytes); });
                Talk(*socket, handler, buffer);
                socket->Finish(buffer);
            }
            socket.reset();
            end(*state);
        }).detach();
    } catch (const std::system_error& error) {
        qCWarning(logPhone, "no thread for a phone: %s", error.what());
        end(*m_state);
    }
}

void CPhoneConnections::Stop()
{
    m_state->manager->GetPermissions().Close();
    eventfd_write(m_state->stop, 1);
}

bool CPhoneConnections::WaitForEnd(std::chrono::milliseconds patience)
{
    std::unique_lock guard(m_state->lock);
    return m_state->changed.wait_for(guard, patience, [this] { return m_state->running == 0; });
}
