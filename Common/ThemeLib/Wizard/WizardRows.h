// What the rows of several wizards are made of.
#pragma once

#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>

inline QWidget* WithButton(QWidget* field, QPushButton* button)
{
    auto* const both = new QWidget;
    auto* const row = new QHBoxLayout(both);
    row->setContentsMargins({});
    row->addWidget(field, 1);
    row->addWidget(button);
    return both;
}

// No wider than it is: only its own place answers to a click.
inline QWidget* AtLeft(QWidget* field)
{
    auto* const place = new QWidget;
    auto* const row = new QHBoxLayout(place);
    row->setContentsMargins({});
    row->addWidget(field);
    row->addStretch();
    place->setFocusProxy(field);
    return place;
}

// Tells what a person has chosen, or what happened: names in it aren't taken for tags.
inline QLabel* Fact()
{
    auto* const label = new QLabel;
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    return label;
}
