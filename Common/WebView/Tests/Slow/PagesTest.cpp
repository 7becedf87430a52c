// The web library itself, with pages of a small server.
#include "Common/Utils/ResourceLibrary.h"
#include "Common/WebView/CWebViewerCtrl.h"

#include <QTcpServer>
#include <QTcpSocket>
#include <QTest>
#include <QTimer>

#include <gtest/gtest.h>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {

class CPages : public QTcpServer {
public:
    explicit CPages(QMap<QString, QString> pages)
        : m_pages(std::move(pages))
    {
        listen(QHostAddress::LocalHost);
        connect(this, &QTcpServer::newConnection, this, [this] {
            QTcpSocket* const client = nextPendingConnection();
            connect(client, &QTcpSocket::readyRead, this, [this, client] {
                const QString path = QString::fromLatin1(client->readAll().split(' ').value(1));
                asked << path;
                const QByteArray page = m_pages.value(path.section(u'?', 0, 0)).toUtf8();
                client->write((page.isEmpty() ? "HTTP/1.1 404 Not found\r\n" : "HTTP/1.1 200 OK\r\n")
                    + QByteArray("Content-Type: text/html; charset=utf-8\r\nConnection: close\r\nContent-Length: ")
                    + QByteArray::number(page.size()) + "\r\n\r\n" + page);
                client->disconnectFromHost();
            });
        });
    }
    [[nodiscard]] QUrl Address(const QString& path = {}) const
    {
        return QUrl(u"http://127.0.0.1:%1%2"_s.arg(serverPort()).arg(path));
    }

    QStringList asked;

private:
    QMap<QString, QString> m_pages;
};

// A real loop: QTest::qWaitFor sleeps between the events, of which the library needs thousands.
bool WaitUntil(const std::function<bool()>& isTrue)
{
    constexpr auto patience = 60s;
    QEventLoop loop;
    QTimer look, end;
    QObject::connect(&look, &QTimer::timeout, &loop, [&] {
        if (isTrue())
            loop.quit();
    });
    QObject::connect(&end, &QTimer::timeout, &loop, &QEventLoop::quit);
    look.start(10ms);
    end.start(patience);
    loop.exec();
    return isTrue();
}

void Wait(std::chrono::milliseconds time)
{
    QEventLoop loop;
    QTimer::singleShot(time, &loop, &QEventLoop::quit);
    loop.exec();
}

class Pages : public testing::Test {
protected:
    void Show(const CPages& server)
    {
        orv::ResourceLibrary::Load();                // has the loading page
        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1"); // tests may run as root
        ASSERT_EQ(viewer.Prepare({server.Address()}).toStdString(), "");
        viewer.SetExternal({{u"LoginUserExt"_s, [this](const QVariantList& what) { heard.push_back(what); }}});
        viewer.Hooks().OnComplete({}, [this](const QUrl& address) { heard << address.path(); });
        viewer.resize(400, 300);
        viewer.show();
    }
    void WaitFor(qsizetype count)
    {
        EXPECT_TRUE(WaitUntil([&] { return heard.size() >= count; }));
    }

    CWebViewerCtrl viewer;
    QVariantList heard;
};

} // namespace

TEST_F(Pages, CallTheProgramBeforeTheyAreComplete)
{
    CPages server({{u"/in"_s, uR"(<script>
        const answer = window.external.LoginUserExt('Ä "b"\n', 'c&d', true);
        document.title = answer === true ? 'yes' : 'no';
        window.onload = () => window.external.LoginUserExt(document.title, 7);
        </script>)"_s}});
    Show(server);
    ASSERT_TRUE(viewer.Navigate(server.Address(u"/in"_s)));
    WaitFor(3);
    EXPECT_EQ(heard.value(0).toList(), QVariantList({u"Ä \"b\"\n"_s, u"c&d"_s, true}));
    EXPECT_EQ(heard.value(1).toList(), QVariantList({u"yes"_s, 7}));
    EXPECT_EQ(heard.value(2), u"/in"_s);
}

TEST_F(Pages, LeadFromTheLoadingPageToTheAddressAsItWasWritten)
{
    CPages server({{u"/Folder.php"_s, u"<p>x</p>"_s}});
    Show(server);
    viewer.Hooks() = {};
    viewer.Hooks().OnComplete(
        u"GOTO_URL"_s, [&](const QUrl& address) { EXPECT_TRUE(viewer.Navigate(viewer.ForwardedAddress(address))); });
    viewer.Hooks().OnComplete({}, [&](const QUrl& address) { heard << address; });
    viewer.NavigateThroughLoadingPage(server.Address(u"/Folder.php?Name=A%26B=c"_s));
    WaitFor(1);
    EXPECT_EQ(server.asked.value(0), u"/Folder.php?Name=A%26B=c"_s);
    EXPECT_TRUE(viewer.ForwardedAddress(QUrl(u"https://host/?GOTO_URL=https://elsewhere.example/"_s)).isEmpty());
}

TEST_F(Pages, OfAnotherOriginNeitherComeNorCall)
{
    CPages other({{u"/"_s, u"<script>window.external.LoginUserExt('a', 'b', true)</script>"_s}});
    CPages server({{u"/frame"_s, u"<iframe src='%1'></iframe>"_s.arg(other.Address(u"/"_s).toString())},
        {u"/leave"_s, u"<script>location = 'file:///etc/passwd'</script>"_s}});
    Show(server);
    EXPECT_FALSE(viewer.Navigate(other.Address(u"/"_s)));
    viewer.Navigate(server.Address(u"/frame"_s));
    WaitFor(1);
    viewer.Navigate(server.Address(u"/leave"_s));
    WaitFor(2);
    Wait(300ms);
    EXPECT_EQ(heard, QVariantList({u"/frame"_s, u"/leave"_s}));
    EXPECT_TRUE(other.asked.isEmpty());
}

TEST_F(Pages, LeadElsewhereThroughTheDesktop)
{
    const QTemporaryDir folder;
    const QString opened = folder.filePath(u"opened"_s);
    QFile browser(folder.filePath(u"xdg-open"_s));
    ASSERT_TRUE(browser.open(QIODevice::WriteOnly));
    browser.write("#!/bin/sh\necho \"$1\" >> " + QFile::encodeName(opened));
    browser.close();
    browser.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    qputenv("PATH", QFile::encodeName(folder.path()) + ':' + qgetenv("PATH"));

    const auto link = [](const char* address) {
        return u"<a href='%1' style='position:fixed;inset:0'>x</a>"_s.arg(QLatin1String(address));
    };
    CPages server({{u"/web"_s, link("https://elsewhere.example/?a=%26&b=c")},
        {u"/mail"_s, link("mailto:ann@a.example?subject=x")}, {u"/other"_s, link("ssh://host/")}});
    Show(server);
    for (const QString& page : {u"/web"_s, u"/mail"_s, u"/other"_s}) {
        viewer.Navigate(server.Address(page));
        WaitFor(heard.size() + 1);
        Wait(500ms); // until it is drawn
        QTest::mouseClick(viewer.focusProxy()->focusProxy(), Qt::LeftButton, {}, {100, 100});
        Wait(500ms);
    }
    QFile file(opened);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), "https://elsewhere.example/?a=%26&b=c\nmailto:ann@a.example?subject=x\n");
}

TEST_F(Pages, ThatDoNotComeAreToldOnce)
{
    CPages server({{u"/there"_s, u"x"_s}});
    Show(server);
    std::vector<WebFailure> errors;
    viewer.Hooks().OnError([&](const QUrl&, WebFailure why) { errors.push_back(why); });
    viewer.Navigate(server.Address(u"/missing"_s));
    EXPECT_TRUE(WaitUntil([&] { return !errors.empty(); }));
    viewer.Navigate(server.Address(u"/there"_s));
    WaitFor(1);
    EXPECT_EQ(heard, QVariantList({u"/there"_s}));
    const QUrl gone = server.Address(u"/there"_s);
    server.close();
    viewer.Navigate(gone);
    EXPECT_TRUE(WaitUntil([&] { return errors.size() > 1; }));
    EXPECT_EQ(errors, std::vector({WebFailure::Refused, WebFailure::NoAnswer}));
}
