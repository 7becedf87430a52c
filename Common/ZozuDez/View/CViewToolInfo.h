// CViewToolInfo: the icon and the name of the tool in use. One fades into the next.
#pragma once

#include <QIcon>
#include <QVariantAnimation>
#include <QWidget>

namespace orv {

class CViewToolInfo final : public QWidget {
public:
    explicit CViewToolInfo(QWidget* parent = nullptr);

    void SetInfo(const QIcon& icon, const QString& name); // an empty name: no tool

    [[nodiscard]] QSize sizeHint() const override { return {160, 24}; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    struct Info {
        QIcon icon;
        QString name;
    };

    Info m_old, m_new;
    QVariantAnimation m_fade; // from -1, the old one, to 1
};

} // namespace orv
