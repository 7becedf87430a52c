#include "Common/Catalog/Model/CCatalogAnswers.h"

thread_local int CCatalogAnswers::s_missing = 0;

void CCatalogAnswers::Note(CatalogResult result)
{
    switch (result) {
    case CatalogResult::Stopping:
    case CatalogResult::SystemError:
    case CatalogResult::EngineError:
    case CatalogResult::CatalogNotFound: // its disk is away
    case CatalogResult::NoTable:
    case CatalogResult::TableDamaged:
    case CatalogResult::TableMissing:
        return NoteMissing();
    default: // all others say something of what was asked
        if (IsBusy(result))
            NoteMissing();
    }
}
