// What is heard with a slide, and the music of a whole show: chosen from files, and tried out at once.
#pragma once

#include "Products/Mirell/CreationWizards/SlideShow/CGaldenoFile.h"
#include "Products/Mirell/SlideShow/Engine/CSlideSound.h"

#include <QWidget>

class QComboBox;
class QListWidget;
class QPushButton;
class QToolButton;

// Plays what `getFile` answers until it is pressed again.
class CListenButton : public QWidget {
public:
    explicit CListenButton(std::function<QString()> getFile);
    void Stop();

private:
    QToolButton* m_button;
    CSlideSound m_sound;
    bool m_isPlaying = false;
};

// Begins in the folder of last time. Empty when it was cancelled.
[[nodiscard]] QStringList ChooseSounds(QWidget* owner);

class CSoundChoice : public QWidget {
    Q_OBJECT

public:
    CSoundChoice();
    void Show(SlideAudio audio, const QString& file); // without a signal
    [[nodiscard]] SlideAudio GetAudio() const { return m_audio; }
    [[nodiscard]] const QString& GetFile() const { return m_file; }

Q_SIGNALS:
    void Changed();

private:
    void OnChosen();
    void ShowFile();

    SlideAudio m_audio = SlideAudio::OfPicture;
    QString m_file;
    QComboBox* m_choice;
    CListenButton* m_listen;
};

class CMusicList : public QWidget {
public:
    CMusicList();
    void SetFiles(const QStringList& files);
    [[nodiscard]] QStringList GetFiles() const;

private:
    QListWidget* m_list;
};
