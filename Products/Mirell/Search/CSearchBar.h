// CSearchBar: the pane in which people put a search together.
#pragma once

#include "Common/Utils/Observable.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Shell/EntrySource.h"

class CSearchMainWnd;
class IBrowser;

class CSearchBar
    : public CMirellDockingControlBar
    , public orv::Observer {
    Q_OBJECT

public:
    explicit CSearchBar(IBrowser& browser);
    ~CSearchBar() override;

    // Comes to the front when a kept search is opened elsewhere.
    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;

    // Comes to the front with a new search in what this pane shows. A search that is shown stays, to be refined.
    void PrepareFor(FocusPaneId pane);

    [[nodiscard]] CSearchMainWnd* GetContent(); // made when it isn't there yet

private:
    void OnFirstShow() override;

    IBrowser& m_browser;
    CSearchMainWnd* m_content = nullptr;
};
