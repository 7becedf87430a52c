// CMetadataPreset: what pictures are given in one step: their author, their place, how they may be used. A value.
//
// The settings keep presets by name, together with the templates of the batch tool, which reads them too. A preset
// travels between people as an XML file.
#pragma once

#include "Common/Base/Values.h"
#include "Common/Metadata/Fields.h"

#include <QStringList>

#include <optional>
#include <vector>

class CMetadataPreset {
public:
    struct Field {
        enum class Kind { Text, Choice, Date } kind;
        const char* name; // of its stored values
        METADATA_TAG tag;
        int maxLength = 0; // of texts; 0: any
    };
    [[nodiscard]] static std::span<const Field> GetFields();

    struct Value {
        QString text = QStringLiteral("*"); // that: the field isn't in the preset. Empty clears it
        bool isDated = false;
        orv::FileTime date{}; // by the clock on the wall

        // A date that isn't given is only what the form would begin with.
        bool operator==(const Value& other) const
        {
            return text == other.text && isDated == other.isDated && (!isDated || date == other.date);
        }
    };
    std::vector<Value> values; // one for each field

    CMetadataPreset();

    // Texts that the document doesn't have stay those of `base`. Nothing: it is no such document.
    [[nodiscard]] static std::optional<CMetadataPreset> FromDocument(
        const QByteArray& document, const CMetadataPreset& base);
    [[nodiscard]] static std::optional<CMetadataPreset> FromDocument(const QByteArray& document);
    [[nodiscard]] QByteArray ToDocument() const;

    bool operator==(const CMetadataPreset&) const = default;
};

// Names are compared without regard to case, and have no "\".
class CMetadataPresets {
public:
    [[nodiscard]] static QStringList GetNames();
    [[nodiscard]] static bool Exists(const QString& name) { return GetNames().contains(name, Qt::CaseInsensitive); }
    [[nodiscard]] static CMetadataPreset Load(const QString& name);
    static bool Save(const QString& name, const CMetadataPreset& preset);
    static bool Remove(const QString& name);

    [[nodiscard]] static QString GetDefault(); // the one that windows begin with; empty: none
    static void SetDefault(const QString& name);
};
