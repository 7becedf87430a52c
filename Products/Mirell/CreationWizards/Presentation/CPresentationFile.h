// CPresentationFile: a presentation that gets slides: its parts, how they refer to each other, and what is added to
// them. It is a ZIP archive, read and written by the helper process.
#pragma once

#include "Common/Platform/ContainedFiles.h"
#include "Products/Mirell/CreationWizards/Presentation/CXmlPart.h"

#include <QSizeF>

#include <map>

class CPresentationFile {
public:
    // `folder` holds what isn't finished; the caller removes it.
    explicit CPresentationFile(const QString& folder);

    [[nodiscard]] orv::Result<> CreatePlain();
    [[nodiscard]] orv::Result<> CopyFrom(const QString& path); // of a ".pptx" or its kin

    [[nodiscard]] QSizeF GetSlideSize() const { return m_slideSize; } // in points

    struct Relation {
        QString type, target; // "image"; the part, or an address outside the file
        bool isOutside = false;
    };
    enum class Layout { Title, Blank };
    // Texts of parts begin with the root element. The relations have the ids "rId1", "rId2" and so on, the layout's
    // being the first.
    void AddSlide(const QString& slide, Layout layout, std::vector<Relation> relations, const QString& notes);
    [[nodiscard]] QString AddPicture(const QString& jpeg); // the part

    // All slides up to the last new one follow each other by themselves, and the show begins again at its end.
    using Progress = std::function<bool(double part)>;
    [[nodiscard]] orv::Result<> Write(const QString& path, bool comesLast, int slideSeconds, const Progress& progress);

    [[nodiscard]] static QString GetTransition(int seconds);

private:
    [[nodiscard]] orv::Result<> Open();
    [[nodiscard]] orv::Result<CXmlPart> Read(const QString& part) const;
    [[nodiscard]] std::map<QString, Relation> ReadRelations(const QString& part) const;
    [[nodiscard]] QString TakeName(const QString& pattern); // that no part has
    QString Relate(QString id, const Relation& relation);   // of the presentation itself; answers the id it has got
    void Put(const QString& part, const QByteArray& content);
    void PutRelations(const QString& part, const std::vector<Relation>& relations);
    void AddNotesMaster();
    [[nodiscard]] orv::Result<> SetTimes(const QString& slide, int seconds);
    [[nodiscard]] orv::Result<> SetShow();

    const QString m_folder, m_archive;
    QString m_main;                          // the part of the presentation itself
    std::map<QString, Relation> m_relations; // its own, by id
    QSizeF m_slideSize;
    QString m_titleLayout, m_blankLayout, m_notesMaster;
    QString m_notesId;                                // of a new notes master
    std::vector<std::pair<QString, QString>> m_types; // of new parts
    std::vector<QString> m_slides;                    // new ones
    std::vector<std::pair<QString, Relation>> m_newRelations;
    std::vector<orv::ContainedChange> m_changes;
    std::map<QString, int> m_numbers; // the last one of each pattern
    orv::Result<> m_outcome;          // of writing parts
};
