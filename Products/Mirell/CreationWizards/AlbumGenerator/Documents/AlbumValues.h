// What the documents of albums, their styles and their settings are made of: texts, numbers and colours in elements.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Base/Values.h"
#include "Common/Utils/CXMLParser.h"

#include <vector>

namespace album {

// "#984" stands for a text of the program, whatever its language. Answers the number; -1 when the text is meant as it
// stands.
int ResolveStringReference(QString& text);
[[nodiscard]] QString MakeStringReference(const QString& text, int number);

// The first element of this name below, at any depth.
[[nodiscard]] const orv::CXMLNode* FindElement(const orv::CXMLNode& above, QStringView name);
// False when it is missing or has no text; the value is as before then.
bool ReadTextElement(const orv::CXMLNode& above, QStringView name, QString& text);
bool ReadIntElement(const orv::CXMLNode& above, QStringView name, int& value);
bool ReadColorElement(const orv::CXMLNode& above, orv::ColorRef& color);
[[nodiscard]] QString FormatColor(orv::ColorRef color); // "FF8000"

// Colours and fonts that a style lets people change. Its style sheets find them by their tag names.
struct CColorSetting {
    QString tagName;
    QString description;
    int descriptionId = -1; // of the text that it came from
    orv::ColorRef color{};
};

struct CFontSetting {
    QString tagName;
    QString description;
    int descriptionId = -1;
    QString family;
    int size = 0; // pixels of a screen of the usual resolution
    orv::ColorRef color{};
};

// All within "Colors" and "Fonts". The failure is a sentence for people.
orv::Result<> ReadColorsAndFonts(
    const orv::CXMLNode& document, std::vector<CColorSetting>& colors, std::vector<CFontSetting>& fonts);
void AddColorsAndFonts(
    orv::CXMLNode& document, const std::vector<CColorSetting>& colors, const std::vector<CFontSetting>& fonts);

// Reads a document whose top element is "Doc".
[[nodiscard]] bool ReadDocument(const QString& path, orv::CXMLParser& document);

} // namespace album
