// Reads files of actions, as strangers send them, plays each on a small picture and packs it again. An input is a whole
// file, or the text of its document, which no change to a compressed file would reach.
#include "Common/Archives/CZipReader.h"
#include "Common/Archives/CZipWriter.h"
#include "Common/ZozuDez/Actions/ActionKinds.h"
#include "Common/ZozuDez/Actions/RunOnDocument.h"
#include "Common/ZozuDez/Session/CEditedPicture.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/Tests/TestSession.h"
#include "Products/Mirell/Actions/ActionFile.h"
#include "tests/fuzz-readers/Reader.h"

#include <QBuffer>
#include <QImage>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

QByteArray FileWith(const QString& document)
{
    static const QByteArray s_picture = [] {
        QByteArray bytes;
        QBuffer buffer(&bytes);
        buffer.open(QIODevice::WriteOnly);
        QImage(5, 4, QImage::Format_ARGB32).save(&buffer, "PNG");
        return bytes;
    }();
    CZipWriter zip;
    zip.Add(u"instructions.xml"_s,
        QByteArray(reinterpret_cast<const char*>(document.utf16()), document.size() * qsizetype(sizeof(QChar))));
    for (const QString& name : {u"NewLayer"_s, u"WatermarkImage"_s})
        zip.Add(u"0_%1.png"_s.arg(name), s_picture);
    return zip.ToBytes().value_or(QByteArray());
}

} // namespace

Samples MakeActions()
{
    Samples samples;
    for (const ActionKind& kind : GetActionKinds()) {
        const auto step = CreateStepFromAction(kind.Create());
        const Result<QByteArray> file = PackAction(CActionScript(u"Sample"_s, u"1"_s, {step}));
        CZipReader zip;
        if (!file || !zip.Open(*file))
            continue;
        samples.push_back(*file);
        if (const auto document = zip.Read(*zip.Find(u"instructions.xml"), 1 << 20))
            samples.push_back(
                QString(reinterpret_cast<const QChar*>(document->constData()), document->size() / 2).toUtf8());
    }
    return samples;
}

void ReadActionFile(const QByteArray& input)
{
    static const EditState s_picture = [] {
        TestSession test;
        test.Open(TestSession::MakePicture({24, 16}));
        test.session.Selection().SetSelection(TestSession::MakeBox({3, 3, 12, 8}, {24, 16}));
        return test.session.Picture().GetState();
    }();
    const auto script = ReadAction(input.startsWith("PK") ? input : FileWith(QString::fromUtf8(input)), u"Fuzz"_s);
    if (!script)
        return;
    EditState state = s_picture;
    (void)RunOnDocument(**script, state);
    (void)PackAction(**script);
}
