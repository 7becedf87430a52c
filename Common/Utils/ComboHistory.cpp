#include "Common/Utils/ComboHistory.h"

#include "Common/Platform/FileName.h"
#include "Common/Utils/RegKey.h"

#include <QComboBox>

namespace orv {

namespace {

// An entry that was proposed has nothing but its text.
QString ValueAt(const QComboBox& list, int index)
{
    return list.itemData(index).isValid() ? list.itemData(index).toString() : list.itemText(index);
}

} // namespace

bool FillComboFromRegistryList(QComboBox& list, const QString& keyPath, const QString& valueName)
{
    const auto stored = RegKey(RegRoot::User, keyPath).QueryValue(valueName);
    if (!stored)
        return false;
    const QString texts(reinterpret_cast<const QChar*>(stored->constData()), stored->size() / qsizetype(sizeof(QChar)));
    for (const QString& text : texts.split(QChar(0))) {
        if (text.isEmpty())
            break;
        list.addItem(ToDisplayName(text), text);
    }
    return true;
}

bool SaveComboHistoryToRegistry(QComboBox& list, const QString& current, const QString& keyPath,
    const QString& valueName, ComboHistoryLimits limits)
{
    if (!current.isEmpty()) {
        for (int i = list.count() - 1; i >= 0; --i)
            if (ValueAt(list, i) == current)
                list.removeItem(i);
        list.insertItem(0, ToDisplayName(current), current);
        list.setCurrentIndex(0);
    }
    QString texts;
    for (int i = 0; i < std::min(list.count(), limits.mostEntries); ++i) {
        const QString text = ValueAt(list, i);
        if ((texts.size() + text.size() + 2) * qsizetype(sizeof(QChar)) > limits.mostBytes)
            break;
        texts += text + QChar(0);
    }
    texts += QChar(0);
    return RegKey(RegRoot::User, keyPath)
               .SetBinary(valueName,
                   QByteArrayView(
                       reinterpret_cast<const char*>(texts.constData()), texts.size() * qsizetype(sizeof(QChar))))
        == RegResult::Done;
}

} // namespace orv
