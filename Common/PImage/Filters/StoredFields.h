// The fields of a parameter kind in the two forms in which they are kept. What is read is brought into its range.
#pragma once

#include "Common/PImage/Filters/FilterField.h"
#include "Common/Utils/CEITCCXMLParser.h"

namespace orv {

// Settings texts: presets and last values. A value that the text lacks stays as it is.
void WriteSettings(const FieldList& fields, CEITCCXMLParser& text);
void ReadSettings(const CEITCCXMLParser& text, const FieldList& fields);

// Recorded actions: a child of `element` for each field. False when one is missing or damaged; those before it are
// read.
void SaveFields(const FieldList& fields, CXMLNode& element);
[[nodiscard]] bool LoadFields(const CXMLNode& element, const FieldList& fields);

} // namespace orv
