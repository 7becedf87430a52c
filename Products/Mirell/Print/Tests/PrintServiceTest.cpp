#include "Products/Mirell/Print/Printer/PrintService.h"

#include <QByteArray>

#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <future>
#include <thread>

using testing::ElementsAre;
using testing::Field;

namespace {

void AddText(QByteArray& answer, char kind, const QByteArray& name, const QByteArray& value)
{
    answer += kind;
    for (const QByteArray& part : {name, value})
        answer.append('\0').append(char(part.size())).append(part);
}

// Tells of one printer, whatever it is asked, and after the head of each answer it needs a moment, or breaks off.
class CSlowService {
public:
    explicit CSlowService(bool breaksOff = false)
        : m_breaksOff(breaksOff)
        , m_listener(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0))
    {
        m_address.sin_family = AF_INET;
        m_address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof m_address;
        auto* const address = reinterpret_cast<sockaddr*>(&m_address);
        if (bind(m_listener, address, size) == 0 && listen(m_listener, 1) == 0)
            getsockname(m_listener, address, &size);
        m_thread = std::jthread([this] {
            for (int client = 0; (client = accept(m_listener, nullptr, nullptr)) >= 0; close(client))
                while (ReadRequest(client) && Answer(client)) { }
        });
    }
    ~CSlowService()
    {
        shutdown(m_listener, SHUT_RDWR);
        m_thread.join();
        close(m_listener);
    }
    CSlowService(const CSlowService&) = delete;
    CSlowService& operator=(const CSlowService&) = delete;

    [[nodiscard]] QByteArray GetAddress() const { return "127.0.0.1:" + QByteArray::number(ntohs(m_address.sin_port)); }

private:
    static void Write(int client, const QByteArray& data)
    {
        (void)send(client, data.data(), data.size(), MSG_NOSIGNAL);
    }

    static bool ReadRequest(int client)
    {
        constexpr char End = 3; // of the attributes, which have no such byte
        std::array<char, 4096> buffer{};
        for (QByteArray request; !request.endsWith(End);) {
            const ssize_t length = read(client, buffer.data(), buffer.size());
            if (length <= 0)
                return false;
            request.append(buffer.data(), length);
            if (request.contains("100-continue")) {
                Write(client, "HTTP/1.1 100 Continue\r\n\r\n");
                request.replace("100-continue", {});
            }
        }
        return true;
    }

    [[nodiscard]] bool Answer(int client) const
    {
        QByteArray answer("\2\0\0\0\0\0\0\1\1", 9);
        AddText(answer, 0x47, "attributes-charset", "utf-8");
        AddText(answer, 0x48, "attributes-natural-language", "en");
        answer += '\4';
        AddText(answer, 0x42, "printer-name", "Photo");
        answer += '\3';
        Write(client,
            "HTTP/1.1 200 OK\r\nContent-Type: application/ipp\r\nContent-Length: " + QByteArray::number(answer.size())
                + "\r\n\r\n");
        if (m_breaksOff)
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(150));
        Write(client, answer);
        return true;
    }

    const bool m_breaksOff;
    const int m_listener;
    sockaddr_in m_address{};
    std::jthread m_thread;
};

// In a thread of its own, since each remembers the service that it asked first.
orv::Result<std::vector<PrintQueue>> GetQueues(const CSlowService& slow)
{
    qputenv("CUPS_SERVER", slow.GetAddress());
    return std::async(std::launch::async, [] { return GetPrintService().value()->GetQueues({}); }).get();
}

} // namespace

TEST(PrintService, MayPauseAmidItsAnswer)
{
    const auto queues = GetQueues(CSlowService());
    ASSERT_TRUE(queues) << queues.error().message;
    EXPECT_THAT(*queues, ElementsAre(Field(&PrintQueue::name, "Photo")));
}

TEST(PrintService, ThatBreaksOffHasNotSaidThatThereAreNoPrinters)
{
    EXPECT_FALSE(GetQueues(CSlowService(true)));
}
