#pragma once
#include "app/activity/screens/ScreenFace.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/space/elements/PlacedFeature.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/PerRoom.h"

namespace Quelt::Creator {

class ScreenSurface;

// A thing with a screen on one of its faces. It shows its own content until somebody shows another one on it, for
// everybody or for some people. Pictures, films and PDFs are screens without having been made ones: they show nothing
// on their face before somebody does.
//
//   if (QueltObjectScreen* screen = QueltObjectScreen::Get("Board")) screen->ShowText("Welcome\nto the garden");
class QueltObjectScreen final : public PlacedFeature<QueltObjectScreen, ScreenBlock> {
 public:
  static constexpr const char *Kind = "screen", *ContentKey = "sc.", *SayShow = "screen.show", *SayGrow = "screen.grow";
  using People = std::vector<RoomPlayer*>;

  bool IsMedia() const { return kind().empty(); }
  const ScreenBlock& Look() const;       // as it is here, also while its maker is changing it
  const ScreenContent& Content() const;  // on this device

  // ---- without people, for everybody, also those who come later. No content: its own again
  void Show(const std::optional<ScreenContent>& content, const std::optional<People>& people = {});
  void ShowText(std::string_view text,
                const std::optional<People>& people = {});  // as it is typed; its first line is large
  void ShowPicture(const std::string& link, const std::optional<People>& people = {});
  void GrowFor(const std::optional<People>& people = {});  // opens its picture large
  void Grow();                                             // here

  // For sliders: the draft shows here at once. Everybody sees it once the pointer lets go.
  ScreenBlock& ChangeSoon();

  static inline PerRun<Event<>> Changed;                  // one came, went or has another block
  static inline PerRun<Event<QueltObjectScreen&>> Shown;  // another content, by somebody here or for them alone

  void OnCreate() override;
  void OnBlock() override;
  void OnShown() override;
  void OnHidden() override;
  void OnMoved() override;
  void OnLateFrame() override;
  void OnDestroy() override;

  // ---- for the desk
  struct Personal {
    std::string id;
    std::optional<ScreenContent> content;
    FIELDS(id, content)
  };
  static void ShowHere(const std::string& id, const std::optional<ScreenContent>& content);
  void Refresh(bool anew = false);  // it may have another content now
  const ScreenSurface* surface() const { return surface_->Get(); }

 private:
  struct Pending {
    Draft<ScreenBlock> draft;
    double due = 0;
  };
  bool HasContent() const;
  void ReadShared();
  void Measure();
  void Place();
  void KeepPrompt();
  void Save();
  std::string OwnPicture() const;
  static Task<> Open(std::string link, std::string caption, Ref<QueltObjectScreen> screen);

  static inline PerRoom<std::map<std::string, ScreenContent, std::less<>>> mine_;  // shown here alone, by its id
  std::string sharedText_;
  std::optional<ScreenContent> shared_;
  ScreenBlock media_;  // how a picture or film looks as a screen
  Live<std::optional<Pending>> pending_;
  Live<Ref<ScreenSurface>> surface_;
  Bounds box_;  // of what the thing draws, in its own frame
  bool moved_ = false;
  double nextLook_ = 0;
};

}  // namespace Quelt::Creator
