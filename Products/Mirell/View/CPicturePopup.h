// CPicturePopup: small pictures over the view, each with a word below it. People choose one, or go on elsewhere.
#pragma once

#include <QFrame>

class QListWidget;

class CPicturePopup : public QFrame {
    Q_OBJECT
public:
    CPicturePopup(QWidget& view, const QString& name);

    void Add(const QString& text, const QImage& picture = {});
    void SetPicture(int index, const QImage& picture); // it may come later: nothing moves then
    void SetCurrent(int index);
    // Below this widget or, where that isn't seen, at the top of the view.
    void Open(const QWidget* button = nullptr);

    static constexpr int Side = 160; // the pictures fit into this square

Q_SIGNALS:
    void Chosen(int index); // and it closes

private:
    QWidget& m_view;
    QListWidget* const m_list;
};
