// What the pages of the wizard share.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Products/Mirell/BatchProcess/Profile/CBatchProfile.h"

class IBrowser;

struct BatchProcessRun {
    IBrowser& browser;
    CDirRefTable files, leftOut; // the log names these
    CBatchProfile profile;
};
