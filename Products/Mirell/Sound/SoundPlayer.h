// SoundPlayer: plays one item of a list at a time: a sound file, or what was spoken about a picture.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Products/Mirell/SlideShow/Engine/CSlideSound.h"

class SoundPlayer : public QObject {
    Q_OBJECT
public:
    SoundPlayer();
    ~SoundPlayer() override;

    // A note may have come after its picture was catalogued, and the catalog knows nothing of a camera's card.
    void LookForNote(const DirEntryRefCountPtr& picture);
    [[nodiscard]] bool HasNote(const DirEntryRefCountPtr& entry) const; // these never wait
    [[nodiscard]] bool HasSound(const DirEntryRefCountPtr& entry) const;

    enum class Missing { Fails, IsFine };
    void Play(const DirEntryRefCountPtr& entry, Missing missing = Missing::Fails); // in place of what is heard
    void Stop();
    void Toggle(const DirEntryRefCountPtr& entry);
    [[nodiscard]] bool IsPlaying() const { return !m_playing.IsEmpty(); }
    [[nodiscard]] const DirEntryRefCountPtr& GetPlaying() const { return m_playing; }

Q_SIGNALS:
    void Changed();
    void NoteCameOrWent(const DirEntryRefCountPtr& picture); // and the catalog doesn't know
    void Failed(const DirEntryRefCountPtr& entry);

private:
    void End(bool wasPlayed);

    CSlideSound m_sound;
    DirEntryRefCountPtr m_playing;
    DirEntryRefCountPtr m_lookedAt;
    bool m_hasNote = false; // that one
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads; // take the sound out of a picture
    orv::CThreadStore m_lookThreads;
};
