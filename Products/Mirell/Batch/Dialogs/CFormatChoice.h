// CFormatChoice: the format of new files, and the options of its encoder, which are remembered for each format.
#pragma once

#include <QWidget>

class QComboBox;
class QPushButton;

class CFormatChoice : public QWidget {
    Q_OBJECT

public:
    // `remembered`: the name under which the options are found, see LoadEncoderOptions. The ones that the person edits
    // are kept there too, unless the window has a place of its own for them.
    enum class Edited { AreRemembered, BelongToWindow };
    explicit CFormatChoice(const QString& remembered, Edited edited = Edited::AreRemembered);

    void Set(uint32_t format, const QByteArray& options);
    void OfferOnly(uint32_t formatFlags); // those that have all of these; 0: all formats
    [[nodiscard]] uint32_t GetFormat() const;
    [[nodiscard]] const QByteArray& GetOptions() const { return m_options; }

Q_SIGNALS:
    void Changed();

private:
    void OnChosen();
    void EditOptions();

    const QString m_remembered;
    const Edited m_edited;
    QComboBox* m_formats;
    QPushButton* m_edit;
    QByteArray m_options;
};

// "JPG - JPEG", with the format's code as data.
void FillEncoderFormatCombo(QComboBox& combo, uint32_t selected, uint32_t formatFlags = 0);

// What pixels the encoder takes with these options; the first line, -1, keeps those of the picture.
void FillPixelFormatCombo(QComboBox& combo, uint32_t format, const QByteArray& options, int selected);
