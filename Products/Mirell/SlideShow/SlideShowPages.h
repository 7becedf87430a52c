// The pages of the slide show's settings. Each shows its share of them and puts back what people made of it.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/SlideShow/SlideSelection.h"

class CMirellColorButton;
class QComboBox;
class QLineEdit;
class QListWidget;
class QSpinBox;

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
    CSlideShowBasicPage(const SlideShowSettings& settings, CD3DSlideShow::Items samples);
    void Apply(SlideShowSettings& settings) const;
    void SetPreviewTexts(const SlideText& header, const SlideText& footer);

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    [[nodiscard]] QLayout* MakeTransitions(const SlideShowSettings& settings);
    [[nodiscard]] QWidget* MakeForm(const SlideShowSettings& settings);
    void CheckAll(Qt::CheckState state);
    void UpdatePreview();

    SlideShowSettings m_shown; // by the preview
    CD3DSlideShow::Items m_samples;
    CD3DSlideShow* m_preview;
    QListWidget* m_transitions;
    QPushButton *m_all, *m_none;
    QSpinBox* m_delay;
    QComboBox *m_order, *m_style;
    CMirellColorButton* m_background;
    QCheckBox *m_repeat, *m_enlargesPictures, *m_enlargesFilms, *m_autoHide;
};

// One line over the slides: its words, metadata fields in it, and how it looks.
class CSlideShowTextPage : public QWidget {
    Q_OBJECT

public:
    CSlideShowTextPage(const QString& name, const SlideText& text);
    [[nodiscard]] SlideText GetText() const;

Q_SIGNALS:
    void Changed();

private:
    void InsertFields();
    void ChooseFont();
    void ShowFont();

    QFont m_font;
    QCheckBox *m_isOn, *m_hasBox;
    QLineEdit* m_edit;
    QComboBox* m_align;
    QPushButton* m_fontButton;
    CMirellColorButton *m_colour, *m_boxColour;
};

// What is heard.
class CSlideShowAdvancedPage : public CFormPage {
public:
    explicit CSlideShowAdvancedPage(const SlideShowSettings& settings);
    void Apply(SlideShowSettings& settings) const;

private:
    QLineEdit* m_music;
    QCheckBox* m_playsItemSounds;
};
