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
  static bool Covers();   // shown, and not standing aside
  static bool MayOpen();  // it needs a screen, and the right to write this scene's scripts
  static void Toggle();
  static float Unit();                            // pixels in a unit of its canvas
  static inline PerRun<Event<Workspace&>> Built;  // what else lies on the page adds itself then

  void SetEditModeVisible(bool visible);
  void Close() { SetEditModeVisible(false); }
  void StandAside(bool aside);  // while one works in the space on something for it
  void Fold();                  // writes the open page into the program
  void Execute();               // saves it, and runs it for everybody
  void Stop();
  static std::optional<PageHold> Hold();  // a page that runs, or that somebody else edits, isn't changed
  void Save();
  enum class Kept : uint8_t { Saved, Changed, Saving, Failed };
  Kept kept() const;
  void MakeRoom(float right);  // for a panel at the right of the page
  Event<> restated;            // the page, whether it runs, or whether it is saved

  // ---- the clipboard
  void Copy();
  void Paste(std::optional<Vector2> at = {});  // on the page; else where it is seen
  static void AddToMenu(BlockView* block, BlockMenu::Items& items);

  void OnCreate() override;
  void OnStart() override;
  void OnFrame() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  void Build();
  void Scale();
  void Arrange();
  void FitPalette();
  void FollowPalette();
  void Keys();
  void Open();
  void HearEdit(const BlockEdit& edit);
  void HearOthers(const BatchPayload& edits);
  void HearLoss(const std::string& id, double since) { GiveUp(id, since).Forget(); }
  Task<> GiveUp(std::string id, double since);
  void Leave();
  void NoticeHeldBack();
  void HearPageState(PageData& page);
  void HearDeleted(const UnifiedPageDocument& page, int32_t by);
  void HearWanted(const std::string& id);
  void HearPage(const std::string& id);
  void HearFailure(const std::string& id, const std::string& why);
  void Rebuild();
  Ref<Canvas> canvas_;
  Ref<Workspace> workspace_;
  Own<PageData> open_;  // what the workspace shows
  Ref<BlockPalette> palette_;
  Ref<EditorToolbar> toolbar_;
  Vector2 screen_;
  float bar_ = 0;  // how high the toolbar is
  bool shown_ = false, folding_ = false;
  bool edited_ = false;                               // since it was written into the program
  std::string failed_;                                // the page that couldn't be saved
  std::vector<std::pair<double, std::string>> mine_;  // blocks that were changed here, and when
  Kept told_ = Kept::Saved;
};
