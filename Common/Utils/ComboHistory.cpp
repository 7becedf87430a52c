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

void ForgetBelow(const CRegistryKey& key, const std::function<bool(const QString&)>& goes)
{
    for (const QString& name : key.Values()) {
        const std::optional<RegValue> value = key.Value(name);
        if (!value || value->type != RegType::Binary || value->data.size() % 2 != 0)
            continue; // a single text is a setting, and without it a program would choose something else
        QStringList texts
            = QString(reinterpret_cast<const QChar*>(value->data.constData()), value->data.size() / 2).split(QChar(0));
        if (texts.removeIf(goes) == 0)
            continue;
        const QString rest = texts.join(QChar(0));
        if (rest.count(QChar(0)) == rest.size()) // only the ends of texts
            key.DeleteValue(name);
        else
            key.SetValue(name, value->type, {reinterpret_cast<const char*>(rest.constData()), rest.size() * 2});
    }
    for (const QString& name : key.SubKeys())
        ForgetBelow(key.SubKey(name), goes);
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

void ForgetInHistories(const std::function<bool(const QString& text)>& goes)
{
    const CRegistryTransaction transaction;
    ForgetBelow(RegRoot::User, goes);
}

} // namespace orv
