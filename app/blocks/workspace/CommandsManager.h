#pragma once
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/workspace/canvas/BlockMenu.h"
#include "app/blocks/workspace/canvas/PageHold.h"
#include "app/blocks/workspace/canvas/Workspace.h"
#include "engine/interface/graphics/Label.h"

class BlockPalette;
class EditorToolbar;
class PagesBar;

// The block editor of a room: it lies over the space, which stays faintly visible. Built when it is first shown.
class CommandsManager final : public Component {
 public:
  static inline Only<CommandsManager> Instance;
  static bool EditorShown() { return Instance && Instance->shown_; }
  static void Toggle();

  void SetEditModeVisible(bool visible);
  // Another page takes the place of the one that is open, which is written into the program.
  void Open(PageData& page);
  void Fold();     // writes the open page into the program
  void Execute();  // saves it, and runs it for everybody
  void Stop();
  static std::optional<PageHold> RunningHold();  // a page that runs isn't changed
  void Save();
  enum class Kept : uint8_t { Saved, Changed, Saving, Failed };
  Kept kept() const { return kept_; }
  void MakeRoom(float right);  // for a panel at the right of the page
  Event<> restated;            // the page, whether it runs, or whether it is saved

  // ---- the clipboard
  void Copy();
  void Paste(std::optional<Vector2> at = {});  // on the page; else where it is seen
  static void AddToMenu(BlockView* block, BlockMenu::Items& items);

  void OnCreate() override;
  void OnFrame() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  void Build();
  void Scale();
  void Keys();
  PageData& FirstPage();
  void HearEdit(const BlockEdit&);
  void HearRun(PageData&);
  void HearPage(const std::string& id);
  void Rebuild();
  Task<bool> SaveAsync();
  Task<> ExecuteAsync();
  Ref<Canvas> canvas_;
  Ref<Workspace> workspace_;
  Own<PageData> open_;  // what the workspace shows
  Ref<BlockPalette> palette_;
  Vector2 screen_;
  bool shown_ = false, folding_ = false;
  Kept kept_ = Kept::Saved;
  uint32_t edits_ = 0;
};
