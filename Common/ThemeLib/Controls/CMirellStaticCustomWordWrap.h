// CMirellStaticCustomWordWrap: a text that goes on in the next line after characters of the owner's choice, such as the
// slashes of a path, and anywhere when none of them fits.
#pragma once

#include <QLabel>

class CMirellStaticCustomWordWrap : public QLabel {
    Q_OBJECT

public:
    explicit CMirellStaticCustomWordWrap(QWidget* parent = nullptr);

    void SetBreakCharacters(const QString& characters);

    [[nodiscard]] QStringList GetLines(int width) const;

    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QString m_breaks;
};
