#include "Products/Mirell/Properties/COwnTexts.h"

QStringList COwnTexts::Find(const FieldEdit& edit, const QString& path, const QStringList& texts)
{
    const std::lock_guard guard(m_lock);
    Series& series = m_series[edit.tag];
    if (edit.text != series.typed) { // else it is the same edit, of another picture
        if (edit.written != series.typed)
            series.own.clear();
        series.typed = edit.text;
    }
    if (edit.written.isEmpty())
        series.own.remove({path, texts});
    return series.own.value({path, texts}, texts);
}

void COwnTexts::Keep(METADATA_TAG tag, const QString& path, const QStringList& own, const QStringList& made)
{
    const std::lock_guard guard(m_lock);
    m_series[tag].own[{path, made}] = own;
}
