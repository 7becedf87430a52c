// CViewerMarks: stars, labels, the tag and the caption of the current picture, and the keys of categories.
#pragma once

#include "Products/Mirell/SubModes/CViewerFeature.h"

class CCategoryAccelUpdater;

namespace orv {
class CAutoAdvanceOptions;
template<typename T>
class Option;
} // namespace orv

class CViewerMarks final
    : public CViewerFeature
    , private orv::Observer {
public:
    static constexpr AppMode SubModes[] = {AppMode::View, AppMode::Edit, AppMode::Develop};
    explicit CViewerMarks(IViewerHost& host);
    ~CViewerMarks() override;

    void OnLayoutChanged() override;
    void OfferKeys(CORVKeyboardCustomize& page) override;

private:
    using Advances = orv::Option<bool> orv::CAutoAdvanceOptions::*;
    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;
    void TakeAssignments(); // categories and keywords, given in the menu
    void Mark(const QString& name, Advances advances, const std::function<bool(IDirEntry&)>& change);
    void AdvanceAfterChange(Advances advances);
    void AskForCaption();

    std::unique_ptr<CCategoryAccelUpdater> m_categoryKeys; // in View only: the others need their letters for tools
};
