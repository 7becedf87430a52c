#include "Common/WebView/CWebViewerCtrl.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(WebNavigationHooks, CallTheFirstThatMatchesWithTheAddressAsItIs)
{
    WebNavigationHooks hooks;
    QStringList told;
    hooks.OnComplete(u"GOTO_URL"_s, [&](const QUrl& address) { told << u"url "_s + address.toString(); });
    hooks.OnComplete(u"GOTO_HOME_PAGE"_s, [&](const QUrl&) { told << u"home"_s; });
    hooks.TellComplete(QUrl(u"https://host/a?goto_url=https://host/Case?x=GOTO_HOME_PAGE"_s));
    hooks.TellComplete(QUrl(u"https://host/?GOTO_home_PAGE"_s));
    hooks.TellComplete(QUrl(u"https://host/"_s));
    EXPECT_EQ(told, QStringList({u"url https://host/a?goto_url=https://host/Case?x=GOTO_HOME_PAGE"_s, u"home"_s}));

    int asked = 0;
    hooks.BeforeNavigate(u"upload.php"_s, [](const QUrl&) { return false; });
    hooks.BeforeNavigate({}, [&](const QUrl&) { return ++asked > 0; });
    EXPECT_FALSE(hooks.MayNavigate(QUrl(u"https://host/Upload.php?path=a"_s)));
    EXPECT_EQ(asked, 0);
    EXPECT_TRUE(hooks.MayNavigate(QUrl(u"https://host/folders.php"_s)));
    EXPECT_EQ(asked, 1);
}

TEST(WebViewer, KnowsTheSameOrigin)
{
    const QUrl service(u"https://storage.example"_s);
    for (const auto& [address, isSame] :
        std::initializer_list<std::pair<QString, bool>>{{u"https://storage.example:443/x"_s, true},
            {u"https://STORAGE.example/"_s, true}, {u"http://storage.example/"_s, false},
            {u"https://storage.example:444/"_s, false}, {u"https://storage.example.org/"_s, false},
            {u"https://storage.example@other.example/"_s, false}, {u"file:///storage.example"_s, false}, {{}, false}})
        EXPECT_EQ(IsSameOrigin(QUrl(address), service), isSame) << address.toStdString();
    EXPECT_FALSE(IsSameOrigin({}, {}));
}
