// The colours and icons of the current theme, in the short form that all painting uses.
//
// Ask while painting and store nothing: the answers follow a theme switch by themselves.
#pragma once

#include "Common/ThemeLib/CMirellTheme.h"

#include <QColor>
#include <QIcon>

[[nodiscard]] std::shared_ptr<CMirellTheme> GetCurrentTheme();

// ThemeColor("FileListController/Thumbnail/Grid"): the path of the element, then the colour's key.
// Give a literal: answers are kept by its address.
[[nodiscard]] QColor ThemeColor(const char* path);

// An icon of the set by name ("folder"), in the colours of the theme: normal, disabled, selected, switched on.
enum class CheckedIcon { Accent, Plain };
[[nodiscard]] QIcon ThemeIcon(const QString& name, CheckedIcon checked = CheckedIcon::Accent);
// A folder in a tree: closed, open, and filled when it is selected.
[[nodiscard]] QIcon FolderIcon();
// The same shapes in one colour for all states: stars, labels, marks on pictures.
[[nodiscard]] QIcon TintedIcon(const QString& name, const QColor& color);

// Start of every program with windows: style, font, the person's own themes and colours (ThemeFiles.h), then the named
// theme; "Dark" when there is none of that name.
void StartTheme(const QString& name);

// After SetCurrentTheme: repaints every window of the program in the new colours.
void ApplyThemeChangeToAllWindows();
