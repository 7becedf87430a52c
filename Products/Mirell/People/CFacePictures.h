// CFacePictures: the small pictures of faces, persons and whole files that the lists of a People window show.
//
// The lists' workers load them, painting only looks. What was seen last stays within a bound. A face without a stored
// picture gets one made from its file; it arrives later.
#pragma once

#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Products/Mirell/People/CPeopleModeDocument.h"

#include <QCache>
#include <QImage>

class CFacePictures : public QObject {
    Q_OBJECT

public:
    static constexpr int Side = 142;

    enum class Kind { Person, Face, Picture };
    struct Key {
        Kind kind = Kind::Face;
        int64_t id = 0;      // of the person, the face or the asset
        int64_t assetID = 0; // the picture with the face
        bool operator==(const Key& other) const { return kind == other.kind && id == other.id; }
    };

    CFacePictures(CPeopleModeDocument& document, qreal devicePixelRatio);
    ~CFacePictures() override;

    [[nodiscard]] QImage Find(const Key& key) const; // null: there is none yet, or none at all
    void Load(const Key& key);                       // on a worker; nothing when it is there
    // Whole pictures, those that couldn't be had, and those of persons: one may have become private.
    void ForgetWhatMayHaveChanged();
    [[nodiscard]] CPeopleModeDocument& Document() const { return m_document; }

Q_SIGNALS:
    void Arrived();

private:
    [[nodiscard]] QImage Read(const Key& key);
    [[nodiscard]] orv::CDIBPtr ReadPerson(CDatabaseAccess& database, PersonID person);
    void Put(const Key& key, QImage picture);
    void TellArrival();

    CPeopleModeDocument& m_document;
    CDataManager& m_dataManager;
    const std::shared_ptr<CCatalogPeople> m_people;
    const qreal m_pixelRatio;
    ObserverHandle m_faceListener, m_personListener;

    mutable std::mutex m_lock; // guards the one below
    mutable QCache<Key, QImage> m_pictures;

    std::atomic<bool> m_isTold = false;
    orv::UiPort m_port{this};
};

inline size_t qHash(const CFacePictures::Key& key, size_t seed = 0)
{
    return qHashMulti(seed, static_cast<int>(key.kind), key.id);
}
