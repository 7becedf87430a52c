// Documents of office programs on paper. LibreOffice makes PDF files of them, which the print service takes.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Folders/CDirRefTable.h"

#include <functional>
#include <optional>

class QWidget;

enum class DocumentKind { Text, Table, Slides, Pdf };

[[nodiscard]] std::optional<DocumentKind> GetDocumentKind(const QString& path); // by its extension

// Asks how, and prints all of them. False: nothing was printed, and the person knows.
bool PrintDocuments(QWidget* owner, const CDirRefTable& documents);

// On a worker, into a folder of its own, as "pdf" or another kind. The new file's path; the failure is a sentence for
// people.
[[nodiscard]] orv::Result<QString> ConvertDocument(
    const QString& document, const QString& extension, const QString& folder, const std::function<bool()>& goesOn);
