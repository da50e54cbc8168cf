#pragma once
#include "app/making/look/QueltLookGallery.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/space/surroundings/SceneLookBlock.h"

class QueltSurround;

namespace Quelt::Creator {

// The base of the panels for the ground and for the atmosphere: their tabs, and rows that show and change the look of
// the space. Whoever pulls a slider sees it at once; the panel is filled anew when others change something.
class QueltSceneLookPanel : public CreatorPanel {
 public:
  void OnFrame() override;

 protected:
  using Look = SceneLookBlock;
  void Build(Node& card) final;
  virtual void BuildPage(Node& page) = 0;
  virtual bool IsGround() const = 0;

  using Say = CreatorUI::Say;
  Slider& Bar(Node& page, std::string_view key, float from, float to, Say say, std::function<float()> read,
              Action<float> write, std::string_view tipKey = {});
  void Tick(Node& page, std::string_view key, bool Look::* value);
  void Colour(Node& page, std::string_view key, std::function<std::string()> read, Action<const std::string&> write);
  void ShownWhile(Node& part, std::function<bool()> shown);
  void OnFill(std::function<void()> fill) { fills_->push_back(std::move(fill)); }
  void Fill();
  // Without filling the panel again: its slider shows it already.
  template <class F>
  void Change(F change);

  static std::string Metres(float value);
  static std::string Percent(float value);
  static std::string Plain(float value);
  static std::string Degrees(float value);
  static float Round(float degrees);  // from 0 to 360

 private:
  Live<std::vector<std::function<void()>>> fills_;
  bool filling_ = false, stale_ = true;
  Ref<QueltSurround> sky_;
  bool hasSky_ = false;  // when it was filled: `sky_` turns false by itself once its thing has gone
  std::tuple<float, float, float, std::string> skyLook_;  // of a picture that is the sky
  Ref<Node> view_;
  Ref<Box> page_;
};

class QueltGroundPanel final : public QueltSceneLookPanel {
 protected:
  void BuildPage(Node& page) override;
  bool IsGround() const override { return true; }

 private:
  static void Take(const std::string& preset);
  void PickPicture();
};

// Also for a picture that is the sky: its own settings take the place of the look's.
class QueltAtmospherePanel final : public QueltSceneLookPanel {
 protected:
  void BuildPage(Node& page) override;
  bool IsGround() const override { return false; }

 private:
  void Take(const std::string& preset);
  void PickPicture();
};

}  // namespace Quelt::Creator
