#include "Common/Utils/DecodeText.h"

#include "Common/Base/CodePages.h"

#include <QStringDecoder>

namespace orv {

QString DecodeText(const QByteArray& file)
{
    const auto marked = QStringConverter::encodingForData(file);
    if (!marked && !file.isValidUtf8()) {
        QStringDecoder decoder(GetCodePages().windows);
        return decoder.isValid() ? decoder(file) : QString::fromLatin1(file);
    }
    return QStringDecoder(marked.value_or(QStringConverter::Utf8))(file);
}

} // namespace orv
