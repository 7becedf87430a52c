#include "Products/Mirell/Baskets/BasketFile.h"

#include "Products/Mirell/Controls/FileMimeData.h"

using namespace Qt::StringLiterals;

QByteArray WriteBasket(const BasketFile& basket)
{
    QByteArray text = "# " + basket.title.simplified().toUtf8() + '\n';
    for (const QString& path : basket.paths)
        text += ToUrl(path).toEncoded() + '\n';
    return text;
}

orv::Result<BasketFile> ReadBasket(const QByteArray& text)
{
    BasketFile basket;
    int number = 0;
    for (const QByteArray& each : text.split('\n')) {
        ++number;
        const QByteArray line = each.trimmed();
        if (line.startsWith('#') && number == 1)
            basket.title = QString::fromUtf8(line.mid(1)).trimmed();
        if (line.isEmpty() || line.startsWith('#'))
            continue;
        const QString path = FromUrl(QUrl::fromEncoded(line, QUrl::StrictMode));
        if (path.isEmpty())
            return orv::Failure("line " + std::to_string(number) + " is no file's address", number);
        basket.paths.append(path);
    }
    return basket;
}
