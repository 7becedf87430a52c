// CFaceDetectionController: the faces of the picture that a View window shows, and what people do to them.
//
//     controller.SetPicture(entry, page);      // reads them; Changed comes when they are there
//     const FaceID face = controller.AddFace(place);
//     controller.NameFace(face, u"Anna"_s);    // at once: the catalog gets one after the other
//
// The catalog is asked and changed on a worker, so no window waits. What was done is shown at once; what the catalog
// refuses is told, and then the faces are again what is stored. User-interface thread only.
#pragma once

#include "Common/Faces/CCatalogPeople.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"

#include <QObject>
#include <QRectF>

#include <deque>

struct ShownFace {
    FaceID id{};  // the catalog's; a face that was drawn keeps a negative one of its own while its picture is shown
    QRectF place; // in parts of the picture, from its top left corner
    QString name;
    bool isSuggested = false; // the name waits for an answer

    [[nodiscard]] bool IsInPicture() const { return !place.isEmpty(); } // else it was cut off; these come last
    bool operator==(const ShownFace&) const = default;
};

// The catalog counts from the bottom of the picture.

class CFaceDetectionController : public QObject {
    Q_OBJECT
public:
    enum class State {
        NoPicture,
        Unavailable, // offline, or kept out of the catalog
        WrongFormat,
        WrongFolder,
        NoModels,    // GetProblem says why
        NotSearched, // and nobody will, unless people want it
        Searching,
        Searched
    };

    explicit CFaceDetectionController(std::shared_ptr<CCatalogPeople> people);
    ~CFaceDetectionController() override;

    void SetPicture(const DirEntryRefCountPtr& entry, int page = 0); // empty: none
    void SetPixels(const orv::CDIBPtr& pixels);                      // of that page, in any size

    [[nodiscard]] State GetState() const { return m_contents.state; }
    [[nodiscard]] const QString& GetProblem() const { return m_contents.problem; }
    [[nodiscard]] const std::vector<ShownFace>& GetFaces() const { return m_contents.faces; }
    [[nodiscard]] const ShownFace* FindFace(FaceID id) const;
    [[nodiscard]] QImage GetFacePicture(FaceID id) const; // null until the page is there
    [[nodiscard]] QStringList GetPersonNames() const;     // for completion
    [[nodiscard]] FaceID GetHighlighted() const { return m_highlighted; }

    FaceID AddFace(const QRectF& place);
    void MoveFace(FaceID id, const QRectF& place);
    void RemoveFace(FaceID id);
    void NameFace(FaceID id, const QString& name); // empty: nobody
    void AnswerSuggestion(FaceID id, bool isRight);
    void Highlight(FaceID id); // under the pointer, in any of the windows; 0: none

Q_SIGNALS:
    void Leaving(); // whoever has a name half typed hands it over now
    void Changed();
    void Highlighted();
    void Refused(const DirEntryRefCountPtr& entry); // the catalog didn't take a change to the faces in it
    void Storing(int changes);                      // that wait for the catalog, of all pictures

private:
    struct Contents {
        State state = State::NoPicture;
        QString problem;
        std::vector<ShownFace> faces;
        bool operator==(const Contents&) const = default;
    };
    // What the worker works on. It outlives the picture's time in the window, so nothing that was said gets lost.
    struct Picture {
        DirEntryRefCountPtr entry;
        int page = 0;
        std::map<FaceID, FaceID> drawn; // their numbers here, and in the catalog; the worker's own
        bool wasQueued = false;         // for the search, once; the worker's own, too
        [[nodiscard]] FaceID ToStored(FaceID id) const;
        [[nodiscard]] FaceID ToShown(FaceID id) const;
    };
    struct Queue {
        std::mutex lock; // guards the two below
        std::deque<std::function<void()>> work;
        bool isRunning = false;
    };

    [[nodiscard]] static Contents Read(Picture& picture, CCatalogPeople& people);
    void Enqueue(std::function<void()> work);
    void Change(std::function<bool(Picture&, CCatalogPeople&)> change);
    void ReadAgain();
    void ListenToCatalog();
    [[nodiscard]] ShownFace* Find(FaceID id);

    const std::shared_ptr<CCatalogPeople> m_people;
    ObserverHandle m_faceListener, m_personListener;
    std::shared_ptr<Picture> m_picture; // null: none
    orv::CDIBPtr m_pixels;
    Contents m_contents;
    FaceID m_highlighted{};
    int64_t m_lastDrawn = 0;
    int m_changes = 0;  // that the catalog hasn't answered yet: what was read meanwhile is out of date
    int m_unstored = 0; // the same, with those of earlier pictures
    bool m_isReading = false, m_isOutdated = false;

    const std::shared_ptr<std::atomic<bool>> m_hasNews = std::make_shared<std::atomic<bool>>(false);
    const std::shared_ptr<Queue> m_queue = std::make_shared<Queue>();
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
