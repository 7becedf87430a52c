// The pages of the slide show's settings. Each shows its share of them and puts back what people made of it.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/SlideShow/SlideSelection.h"
#include "Products/Mirell/SlideShow/StoredSlideShow.h"

class CMirellColorButton;
class QComboBox;
class QLineEdit;
class QListWidget;
class CMirellIntegerEdit;

// Which files the show takes.
class CSlideShowFileSelectionPage : public CFormPage {
public:
    CSlideShowFileSelectionPage(const SlideSelection& selection, SlideChoice stored);
    [[nodiscard]] SlideChoice GetChoice() const;

private:
    QComboBox* m_choice;
    QCheckBox* m_isSettled;
};

// How slides look and follow each other, with a small show that plays while the page is seen.
class CSlideShowBasicPage : public QWidget {
public:
    CSlideShowBasicPage(const SlideShowSettings& settings, CD3DSlideShow::Items samples, SlideShowUse use);
    void Apply(SlideShowSettings& settings) const;
    void SetPreviewTexts(const SlideText& header, const SlideText& footer);

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    [[nodiscard]] QLayout* MakeTransitions(const SlideShowSettings& settings);
    [[nodiscard]] QWidget* MakeForm(const SlideShowSettings& settings, SlideShowUse use);
    void CheckAll(Qt::CheckState state);
    void UpdatePreview();

    SlideShowSettings m_shown; // by the preview
    CD3DSlideShow::Items m_samples;
    CD3DSlideShow* m_preview;
    QListWidget* m_transitions;
    QPushButton *m_all, *m_none;
    CMirellIntegerEdit* m_delay;
    QComboBox *m_order, *m_style, *m_colours;
    CMirellColorButton* m_background;
    QCheckBox *m_repeat, *m_enlargesPictures, *m_enlargesFilms, *m_autoHide;
};

// One line over the slides: its words, metadata fields in it, and how it looks.
class CSlideShowTextPage : public QWidget {
    Q_OBJECT

public:
    enum class Parts { All, LookOnly }; // of texts that every slide has of its own
    CSlideShowTextPage(const QString& name, const SlideText& text, Parts parts = Parts::All);
    [[nodiscard]] SlideText GetText() const;

Q_SIGNALS:
    void Changed();

private:
    void Hide(std::initializer_list<QWidget*> unused);
    void ChooseFont();
    void ShowFont();

    QFont m_font;
    QCheckBox *m_isOn, *m_hasBox;
    QLineEdit* m_edit;
    QComboBox* m_align;
    QPushButton* m_fontButton;
    CMirellColorButton *m_colour, *m_boxColour;
};

// Has the person choose metadata fields, and puts their placeholders in the place of the selected text.
void InsertFieldPlaceholders(QLineEdit& edit);

// What is heard.
class CSlideShowAdvancedPage : public CFormPage {
public:
    CSlideShowAdvancedPage(const SlideShowSettings& settings, SlideShowUse use);
    void Apply(SlideShowSettings& settings) const;

private:
    QLineEdit* m_music; // the screen saver has none
    QCheckBox* m_playsItemSounds;
};
