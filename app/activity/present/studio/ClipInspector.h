#pragma once
#include "app/activity/present/CutsceneBlock.h"
#include "app/activity/present/studio/FilmLanes.h"
#include "app/making/panels/CreatorPick.h"

class TextField;

namespace Quelt::Creator {

class CutsceneEditor;

// The fields of the clip that is chosen, or of the film as a whole while none is. They are built anew only when others
// are needed, so that the cursor, an open list and the next click stay where they are.
class ClipInspector final : public Object {
 public:
  explicit ClipInspector(CutsceneEditor& editor) : editor_(editor) {}
  void Build();
  void Fill();
  void Follow();  // the film has changed here

 private:
  template <class C>
  using Set = std::function<void(C&, const std::string&)>;
  template <class C>
  using SetNumber = std::function<void(C&, float)>;
  template <class C>
  using SetPose = std::function<void(C&, CameraPose)>;
  struct Range {
    float least, most;
  };

  std::string Shape() const;  // which fields there are
  void Add(const ShotClip& shot);
  void Add(const ActClip& act);
  void NothingFor(const ActClip& act);
  void Add(const NarrationClip& clip);
  void Add(const MusicClip& clip);
  void Add(const CardClip& clip);
  void Add(const FadeClip& fade);
  void AddFilm();
  void Switch(std::string_view key, bool CutsceneBlock::* setting);
  void ShowWhen();

  // ---- rows
  template <class C>
  void Change(const std::function<void(C&)>& change);
  Node& Titled(std::string_view key, std::string_view tipKey = {});
  template <class C>
  void Pick(std::string_view key, const CreatorPick::Options& options, const std::string& now, Set<C> set);
  template <class C, class Words>
  void Choice(std::string_view key, const Words& words, const std::string& now, std::string_view prefix, Set<C> set);
  template <class C>
  void Number(std::string_view key, float now, Range range, std::string_view unitKey, SetNumber<C> set,
              std::string_view tipKey = {});
  TextField& NumberField(std::string_view key, float now, Range range, std::string_view unitKey,
                         std::function<float(float)> set, std::string_view tipKey = {});
  template <class C>
  void Pose(std::string_view key, const CameraPose& now, SetPose<C> set);
  void FindView(const ShotClip& shot);
  // A button for what is chosen, and one that makes another.
  template <class C>
  void Piece(const char* what, bool there, std::function<void(const std::string&)> edit,
             std::function<std::string()> make, std::string C::* piece);

  Ref<CutsceneEditor> editor_;
  std::string clip_, shape_;
  Ref<::Label> when_;
};

}  // namespace Quelt::Creator
