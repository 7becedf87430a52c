// Sharing: files go into a new online folder, and the service's page sends its link.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

class IBrowser;
class QWidget;

// Of a chosen folder, the files right inside it. Without an address, the Online window asks for one.
void ShareFilesOnline(IBrowser& browser, const CDirRefTable& chosen);

// For a folder that is there already.
void ShowSharePage(QWidget* owner, uint32_t folderId, const QStringList& recipients = {});
