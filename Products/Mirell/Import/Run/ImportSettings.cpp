#include "Products/Mirell/Import/Run/ImportSettings.h"

#include "Common/Catalog/Folders/NameTemplate.h"
#include "Products/Mirell/SearchRules/CategoryPaths.h"

#include <QDate>
#include <QJsonArray>
#include <QJsonDocument>
#include <QLocale>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

QJsonObject ImportSettings::ToJson() const
{
    QJsonObject own = orv::WriteJsonFields(*this);
    own[u"Deletion"_s] = orv::WriteJsonFields(deletion);
    return own;
}

orv::PresetResult ImportSettings::FromJson(const QJsonObject& own)
{
    ImportSettings read = *this;
    read.deletion = {};
    const QJsonValue rule = own[u"Deletion"_s]; // earlier versions had none
    if (!orv::ReadJsonFields(own, read)
        || (!rule.isUndefined() && !orv::ReadJsonFields(rule.toObject(), read.deletion)))
        return orv::PresetResult::Unreadable;
    *this = std::move(read);
    return orv::PresetResult::Done;
}

QStringList ImportMetadata::FindCategories(const CatalogBranches& all)
{
    QStringList missing;
    for (Category& category : std::exchange(categories, {})) {
        if (category.id == 0)
            category.id = FindCategoryByPath(all, category.path);
        else
            category.path = GetCategoryPath(all, category.id);
        if (category.id != 0)
            categories.push_back(std::move(category));
        else if (!missing.contains(category.path))
            missing << category.path;
    }
    return missing;
}

QString ImportMetadata::ToText(const QString& catalog) const
{
    if (*this == ImportMetadata())
        return {};
    QJsonArray ids, paths;
    for (const Category& category : categories) {
        ids.append(double(category.id));
        paths.append(category.path);
    }
    return QString::fromUtf8(
        QJsonDocument(QJsonObject{{u"fields"_s, QString::fromUtf8(fields.ToDocument())}, {u"categories"_s, ids},
                          {u"categoryPaths"_s, paths}, {u"catalog"_s, catalog}, {u"tagged"_s, isTagged}})
            .toJson(QJsonDocument::Compact));
}

ImportMetadata ImportMetadata::FromText(const QString& text, const QString& catalog)
{
    ImportMetadata metadata;
    const QJsonObject all = QJsonDocument::fromJson(text.toUtf8()).object();
    metadata.fields = CMetadataPreset::FromDocument(all[u"fields"_s].toString().toUtf8()).value_or(CMetadataPreset());
    const QString theirs = all[u"catalog"_s].toString(); // earlier versions named none
    const bool isOurs = theirs.isEmpty() || theirs == catalog;
    const QJsonArray ids = all[u"categories"_s].toArray(), paths = all[u"categoryPaths"_s].toArray();
    for (qsizetype i = 0; i < ids.size(); ++i)
        metadata.categories.push_back({isOurs ? int64_t(ids[i].toDouble()) : 0, paths.at(i).toString()});
    metadata.isTagged = all[u"tagged"_s].toBool();
    return metadata;
}

ImportMetadata ImportMetadata::Of(const ImportSettings& settings, const QString& catalog)
{
    ImportMetadata metadata;
    if (settings.metadataPreset.isEmpty())
        metadata = FromText(settings.ownMetadata, catalog);
    else
        metadata.fields = CMetadataPresets::Load(settings.metadataPreset);
    // Nobody has seen the pictures yet: a text that was emptied stays as each file has it. "(clear the field)" clears.
    const auto fields = CMetadataPreset::GetFields();
    for (size_t i = 0; i < fields.size(); ++i)
        if (QString& text = metadata.fields.values[i].text;
            fields[i].kind == CMetadataPreset::Field::Kind::Text && text.isEmpty())
            text = u"*"_s;
    return metadata;
}

QString MakeSafeSubfolder(const QString& text)
{
    QStringList parts;
    for (const QString& each : QString(text).replace(u'\\', u'/').split(u'/')) {
        QString part = ReplaceBadNameCharacters(each).trimmed();
        if (part.startsWith(u'.')) // "." and ".." would lead elsewhere, others wouldn't be seen
            part[0] = u'-';
        if (!part.isEmpty())
            parts << part;
    }
    return parts.join(u'/');
}

// Y and D mean what y and d do, and a single y is a year too. The digits are those of every language, so that one day
// has one folder.
QString FormatDateFolder(const QDate& date, const QString& format)
{
    static const QRegularExpression s_oddYear(u"(?<!y)(y|yyy|y{5,})(?!y)"_s);
    QString pattern = format;
    pattern.replace(u'm', u'M').replace(u'Y', u'y').replace(u'D', u'd').replace(s_oddYear, u"yyyy"_s);
    QString name = QLocale().toString(date, pattern);
    for (QChar& letter : name)
        if (const int digit = letter.digitValue(); digit >= 0)
            letter = QChar(u'0' + digit);
    return MakeSafeSubfolder(name);
}
