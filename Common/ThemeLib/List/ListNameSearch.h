// ListNameSearch: typing in a list finds the next item whose name begins so.
//
// One letter again and again walks through its items, unless a name begins with them all, as "007" does. A long list
// is searched in slices, between which the window lives on.
#pragma once

#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QTimer>

class GroupingListView;

class ListNameSearch {
public:
    ListNameSearch(const GroupingListView& list, std::function<void(int row)> found);

    [[nodiscard]] bool IsTyping() const; // the next letter would belong to those before it
    void Type(const QString& text);
    void Finish() { Search(QDeadlineTimer::Forever); }  // Enter and Delete mean the item whose name was typed
    void KeepOver(const std::function<void()>& refill); // which cancels it, as items then stand on other rows
    void Cancel();

private:
    void Search(QDeadlineTimer until); // goes on later when that wasn't enough

    struct Pass {
        QString beginning;
        int firstRow = 0, done = 0; // it goes round the end
    };
    const GroupingListView& m_list;
    std::function<void(int)> m_found;
    std::vector<Pass> m_passes; // the last one first, until one finds something
    QTimer m_nextSlice;
    QString m_typed;
    QElapsedTimer m_sinceTyped;
};
