#pragma once
#include "app/activity/present/studio/CutsceneDraft.h"
#include "app/activity/present/studio/FilmLanes.h"
#include "app/interface/panels/Studio.h"
#include "app/making/editing/together/EditorAway.h"
#include "base/Only.h"

namespace Quelt::Creator {

class ClipInspector;
class CutscenePreview;
class CutsceneTimeline;
class QueltCutscene;

// The window in which a creator makes a film of the space: its picture, its timeline, and the fields of the clip that
// is chosen. It works on a draft of its own.
//
//   CutsceneEditor::Open(*QueltCutscene::Get("Opening"));
class CutsceneEditor final : public Component {
 public:
  static constexpr size_t LongestName = 60;
  static void Open(QueltCutscene& film);
  static void Close();
  static void LeaveFor(const std::string& tool);  // of the rail; its panel leads back to the film
  static bool IsOpen();
  static CutsceneEditor* Current() { return instance_.Get(); }

  Studio& window() const { return *window_; }
  CutsceneDraft& draft() const { return *draft_; }
  const CutsceneBlock& film() const { return **draft_; }
  CutscenePreview& preview() const { return *preview_; }
  CutsceneTimeline& timeline() const { return *timeline_; }

  // ---- the clip that is chosen
  const std::string& selected() const { return draft_->selected; }
  void Select(const std::string& clip);    // empty: the film as a whole
  void ShowClip(const std::string& clip);  // and its picture
  void MoveClip(const std::string& clip, FilmLanes::Span to);
  void AddClip(const std::string& lane);
  void RemoveClip();

  void ScrubTo(float seconds);
  void PickCharacter();
  Task<> MakeCharacter();  // a new one for the scene, and for the film to which one comes back
  void PlayHere();         // for the creator alone, in the room; then it comes back
  // The window gives way while the creator looks for a place to film from. Each view has a button that takes it.
  struct View {
    std::string_view key;
    Action<const CameraPose&> take;
  };
  void FindView(std::vector<View> views);
  void Delete();

  void OnFrame() override;

 private:
  static inline Only<CutsceneEditor> instance_;
  void Build(QueltCutscene& film);
  void BuildStage();
  void BuildTransport(Node& parent);
  void ShowName();
  void ShowSaved();
  void Rename(const std::string& typed);
  void KeepName();
  void Over(const std::string& film);
  void StepAside();
  void ComeBack();
  void Fit();
  void Leave();

  Ref<QueltCutscene> cutscene_;
  Own<Studio> window_;
  Own<CutsceneDraft> draft_;
  Own<ClipInspector> inspector_;
  Ref<CutscenePreview> preview_;
  Ref<CutsceneTimeline> timeline_;
  Own<CreatorModal> picker_;
  Ref<Canvas> finder_;
  std::optional<Studio::SavedMark> saved_;
  bool aside_ = false;
  float stageHeight_ = 0;
  // Hides the marks that only makers see, so that the picture is as learners get it.
  Live<std::optional<EditorAway>> noMarks_;
};

}  // namespace Quelt::Creator
