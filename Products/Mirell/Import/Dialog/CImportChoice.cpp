#include "Products/Mirell/Import/Dialog/CImportChoice.h"

CImportChoice::CImportChoice(std::vector<ImportItem> items)
    : m_items(std::move(items))
    , m_isChosen(m_items.size())
{
    Choose(Which::New);
}

std::vector<ImportItem> CImportChoice::GetChosen() const
{
    std::vector<ImportItem> chosen;
    for (size_t i = 0; i < m_items.size(); ++i)
        if (m_isChosen[i])
            chosen.push_back(m_items[i]);
    return chosen;
}

void CImportChoice::Set(size_t item, bool isChosen)
{
    if (m_isChosen[item] == isChosen)
        return;
    m_isChosen[item] = isChosen;
    m_chosenCount += isChosen ? 1 : -1;
    m_chosenBytes += isChosen ? m_items[item].size : -m_items[item].size;
}

void CImportChoice::Choose(const std::vector<int>& items, bool isChosen)
{
    for (const int item : items)
        Set(size_t(item), isChosen);
    Q_EMIT Changed();
}

bool CImportChoice::Belongs(size_t item, Which which) const
{
    return which == Which::All || (which == Which::New && !m_items[item].wasImported);
}

void CImportChoice::Choose(Which which)
{
    for (size_t i = 0; i < m_items.size(); ++i)
        Set(i, Belongs(i, which));
    Q_EMIT Changed();
}

std::optional<CImportChoice::Which> CImportChoice::GetWhich() const
{
    for (const Which which : {Which::New, Which::All, Which::None}) {
        bool fits = true;
        for (size_t i = 0; i < m_items.size() && fits; ++i)
            fits = m_isChosen[i] == Belongs(i, which);
        if (fits)
            return which;
    }
    return {};
}
