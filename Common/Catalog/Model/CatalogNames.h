// Names of keywords, categories and collections for metadata values, which hold their ids.
#pragma once

#include "Common/Metadata/MetadataValue.h"

// Installs itself; once for the program.
void InstallCatalogNames();
