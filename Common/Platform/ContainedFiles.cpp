#include "Common/Platform/ContainedFiles.h"

namespace orv {

namespace {

std::vector<IContainedFiles*>& Sources()
{
    static std::vector<IContainedFiles*> sources;
    return sources;
}

} // namespace

void AddContainedFiles(IContainedFiles& source)
{
    Sources().push_back(&source);
}

IContainedFiles* FindContainer(const QString& path)
{
    for (IContainedFiles* const source : Sources())
        if (source->Has(path))
            return source;
    return nullptr;
}

} // namespace orv
