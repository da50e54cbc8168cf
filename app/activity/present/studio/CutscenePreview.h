#pragma once
#include <set>

#include "app/activity/present/FilmReel.h"
#include "app/activity/present/FilmSight.h"
#include "app/interface/panels/CreatorUI.h"
#include "engine/render/Camera.h"

namespace Quelt::Creator {

class CutsceneEditor;
class QueltCharacter;

// The picture of a film at one moment, with its bars, cards and words, and the buttons that play it. Characters stay
// where they are and there is no music: nobody in the room notices.
class CutscenePreview final : public Component {
 public:
  static CutscenePreview& Make(Node& parent, CutsceneEditor& editor);
  void AddButtons(Node& row);
  float time() const { return time_; }
  void Seek(float seconds);
  bool playing() const { return playing_; }
  void TogglePlay();
  void Pause();
  void Follow();  // the film has changed, or a card of it

  void OnFrame() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  void Build();
  void BuildEye();
  void Play();
  void Draw();
  void ShowCard();
  void ShowCaption();
  std::string Caption() const;
  bool HidesName(const QueltCharacter&) const { return node().shown(); }

  Ref<CutsceneEditor> editor_;
  std::optional<FilmReel> reel_;
  Ref<Camera> eye_;
  Live<FilmSight> sight_;
  Ref<Box> frame_, card_, barTop_, barBottom_;
  Ref<Image> veil_, subtitle_;
  Ref<Label> shot_, caption_, clock_;
  Ref<QueltButton> play_;
  float time_ = 0;
  bool playing_ = false;
  std::string cardShown_;
  std::set<std::string> said_;  // narration of this run
};

}  // namespace Quelt::Creator
