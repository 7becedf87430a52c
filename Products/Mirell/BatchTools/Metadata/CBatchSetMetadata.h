// CBatchSetMetadata: what a person wants many files to say, with the templates and texts that are kept for it.
//
// A value without a window. Text fields hold patterns: "*" is what the file says already, "###" a number,
// "<Image:Width>" another field; a backslash takes the meaning from "*" and "#". What a pattern comes to in one file
// says CApplyContext.
#pragma once

#include "Common/Base/Values.h"
#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Utils/RegKey.h"
#include "Products/Mirell/BatchTools/Metadata/SetFields.h"

#include <QStringList>

#include <vector>

class CBatchSetMetadata {
public:
    class CItem {
    public:
        explicit CItem(const SetField& wanted, orv::FileTime now);

        const SetField* field;
        METADATA_TAG source = -1; // the field of the same file whose value it gets; -1: its own value counts

        QString text; // of texts, numbers, lists and categories

        enum : int { LeaveAsIs = -1, Clear = -2 };
        int choice = LeaveAsIs; // else a place in the field's list of values; of a rating the stars

        bool isDated = false; // of dates
        orv::FileTime date;

        QStringList recent; // texts that were used last, the newest first
        QStringList stored; // and those that the person keeps

        [[nodiscard]] bool IsText() const
        {
            return field->kind != SetField::Kind::Choice && field->kind != SetField::Kind::Date;
        }
        [[nodiscard]] bool ChangesNothing() const;
        void Reset();
        void NoteUse(); // of its text

        void Load(const orv::RegKey& key);
        void Save(const orv::RegKey& key) const;

    private:
        orv::FileTime m_now;
    };
    static constexpr int MostRecentTexts = 10, MostStoredTexts = 20;

    explicit CBatchSetMetadata(const QString& keyPath); // with the last used values

    [[nodiscard]] CItem& Find(METADATA_TAG tag);

    std::vector<CItem> items; // in the order of GetSetFields
    bool onlyEmpty = false;   // what a file says already stays
    int startNumber = 1;
    bool hidesLog = false;         // while all goes well
    PlaceholderStyle placeholders; // how other fields are written into texts
    bool isKept = false;           // these values come again next time

    void ResetAll();

    // All values that a template keeps, as one text. An empty one stands for the first values. False: it is damaged.
    [[nodiscard]] QString GetText() const;
    bool SetText(const QString& text);

    // Names are compared without regard to case, and have no "\\".
    [[nodiscard]] QStringList GetTemplateNames() const;
    void LoadTemplate(const QString& name);
    bool SaveTemplate(const QString& name) const; // false: the settings can't be written
    bool DeleteTemplate(const QString& name) const;

    void RememberLog(bool isHidden) const;
    void SaveLastUsed(bool wasUsed); // what was cancelled only keeps the stored texts

    [[nodiscard]] int GetLastPage() const;
    void SetLastPage(int page) const;

private:
    void Load(const QString& key);
    [[nodiscard]] orv::RegKey Key(const QString& name) const;

    QString m_keyPath;
};
