// The text of an exchange document: part of a catalog, for another catalog of the same version.
//
// It is XML in UTF-16, little-endian, without a declaration, byte-order mark or attributes beside the version. The
// elements stand in a fixed order, and the reader takes nothing else: Qt's reader would accept another language.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Records/ExchangeElements.h"

[[nodiscard]] QByteArray ToExchangeText(const CXMLORVDatabase& document);
// The message of a failure says where it is and what was expected.
[[nodiscard]] orv::Result<CXMLORVDatabase> ParseExchangeText(const QByteArray& bytes);
