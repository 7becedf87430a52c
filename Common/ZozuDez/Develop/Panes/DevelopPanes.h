// What stands in Develop's panes beside the panel. Each follows the session by itself, and goes before it.
#pragma once

class QWidget;

namespace orv {

class CDevelopPreview;
class CDevelopSession;

[[nodiscard]] QWidget* MakePresetsList(CDevelopPreview& preview);
[[nodiscard]] QWidget* MakeSnapshotList(CDevelopSession& session);
[[nodiscard]] QWidget* MakeStepList(CDevelopSession& session);

void AskForSnapshot(CDevelopSession& session, QWidget* owner); // keeps the settings as they are now

} // namespace orv
