#include "Common/Catalog/Records/ExchangeDocument.h"

#include <QtEndian>

#include <gmock/gmock.h>

namespace {

QByteArray ToUtf16(const QString& text)
{
    QByteArray bytes(text.size() * 2, Qt::Uninitialized);
    qToLittleEndian<char16_t>(text.utf16(), text.size(), bytes.data());
    return bytes;
}

std::string Read(const QString& text)
{
    const auto document = ParseExchangeText(ToUtf16(text));
    return document ? "read" : document.error().message;
}

TEST(ExchangeDocument, IsTheTextThatOthersWrite)
{
    const CXMLORVDatabase document{.Version = "1.20.0",
        .Keywords = {{.Name = "Travel"}},
        .Assets = {{.Name = "IMG_0001.JPG",
            .Folder = "<Local\\5E2A1C07>\\Pictures\\",
            .FileType = "JPEG",
            .Rating = 3,
            .Keywords = {"Travel"}}},
        .FolderRoots = {{"C:", "5E2A1C07", "Local", "C:\\", "Local\\5E2A1C07", "System", "NTFS", ""}}};
    const QByteArray text = ToExchangeText(document);
    EXPECT_EQ(text, ToUtf16(R"(<ORVDB Version="1.20.0">
<KeywordList>
<Keyword>
<Name>Travel</Name>
<Attributes>0</Attributes>
</Keyword></KeywordList>
<AssetList>
<Asset>
<Name>IMG_0001.JPG</Name>
<Folder>&lt;Local\5E2A1C07&gt;\Pictures\</Folder>
<FileType>JPEG</FileType>
<ImageType></ImageType>
<Rating>3</Rating>
<AssetKeywordList>
<AssetKeyword>Travel</AssetKeyword></AssetKeywordList>
</Asset></AssetList>
<FolderRootList>
<FolderRoot>
<Name>C:</Name>
<DiscID>5E2A1C07</DiscID>
<RootType>Local</RootType>
<SysPath>C:\</SysPath>
<DBRootPath>Local\5E2A1C07</DBRootPath>
<VolumeLabel>System</VolumeLabel>
<FileSystemType>NTFS</FileSystemType>
<PNPID></PNPID>
</FolderRoot></FolderRootList>
</ORVDB>)"));
    const auto again = ParseExchangeText(text);
    ASSERT_TRUE(again) << again.error().message;
    EXPECT_EQ(*again, document);
}

TEST(ExchangeDocument, ReadsWhatIsSoundAndSaysWhatIsNot)
{
    using testing::HasSubstr;
    const QString head = "<ORVDB Version='1'>",
                  tree = head + "<KeywordList><Keyword>%1</Keyword></KeywordList></ORVDB>";
    const auto keyword = [&](const QString& content) { return Read(tree.arg(content)); };
    EXPECT_EQ(Read(QChar(0xFEFF) + QString("<?xml version='1.0'?><!DOCTYPE a [<!ENTITY b 'c'>]><!-- - -->")
                  + "<ORVDB Version=\"1\"/> and more"),
        "read");
    EXPECT_EQ(keyword("<Name>a&nbsp;b<![CDATA[<&>]]></Name><Attributes> +7 </Attributes><!-- x -->"), "read");
    EXPECT_EQ(Read(head + "<AssetList /><FolderRootList></FolderRootList></ORVDB>"), "read");
    const std::pair<std::string, const char*> bad[] = {{Read("{}"), "<ORVDB"}, {Read("<ORVDB>"), "Mandatory attribute"},
        {Read("<ORVDB Version=1>"), "Quote expected"}, {Read("<ORVDB Version='1' Version='2'>"), "Duplicate"},
        {Read("<ORVDB Version='1"), "Unexpected end"},
        {Read(head + "<KeywordList></KeywordList></ORVDB>"), "At least one"}, {keyword("<Name>a</Name>"), "Attributes"},
        {keyword("<Name >a</Name><Attributes>0</Attributes>"), ">"},
        {keyword("<Name>&#65;</Name><Attributes>0</Attributes>"), "after &"},
        {keyword("<Name>a</Name><Attributes>0</Attributes><Colour/>"), "</Keyword>"},
        {Read(head + "<AssetList><Asset><Name>a"), "Unexpected end"}, {Read(head + "<!-- "), "Unexpected end"}};
    for (const auto& [got, expected] : bad)
        EXPECT_THAT(got, HasSubstr(expected));

    QString deep = "<Name>a</Name><Attributes>0</Attributes>";
    for (int i = 0; i < 300; ++i)
        deep = "<Name>a</Name><Attributes>0</Attributes><KeywordList><Keyword>" + deep + "</Keyword></KeywordList>";
    EXPECT_THAT(keyword(deep), HasSubstr("256 levels"));
}

} // namespace
