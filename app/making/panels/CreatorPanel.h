#pragma once
#include <functional>
#include <optional>

#include "app/interface/panels/CreatorUI.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

// The panel of one of the creator's tools, at the upper right of a room: a title, what the tool offers, and a list of
// what there is. `QueltEditRail::Add<ZonesPanel>(...)` makes, opens and closes it.
class CreatorPanel : public Component {
 public:
  struct Entry {
    std::string name, about;
    std::optional<Color> colour;  // of a dot before the name
    bool chosen = false;          // in the space
    Action<> press;
    std::string group = {};  // stands above it, once any entry has one
    int rank = 0;            // lower ones come first in their group
    std::string id = {};     // for panels that fill their rows themselves
  };
  static constexpr double Every = 0.5;  // seconds
  // How much of the screen's right is taken, by the toolbox or a list: the panel stands beside it.
  static inline PerRun<std::function<float()>> taken;
  // How far up the bar of tools reaches. Panels end a little above it.
  static inline PerRun<std::function<float()>> toolsTop;
  static float Below();

  void Begin(std::string name, std::string titleKey);  // once, by who makes it
  bool IsOpen() const;
  static bool AnyOpen() { return *newest_ && (*newest_)->IsOpen(); }
  static void CloseAny() {
    if (AnyOpen()) (*newest_)->Close();
  }
  void Open();
  bool ComesBack();  // false: it wasn't folded
  void Close();
  void Refresh() { nextLook_ = 0; }  // what it lists has changed
  // For a window that sends people here for something it needs: the open panel leads back to it, until it closes.
  static void OfferBack(std::string_view key, const Action<>& go);

  void OnFrame() override;

 protected:
  virtual void Build(Node& card) {}                           // what stands between the title and the list
  virtual void BuildFoot(Node& card) {}                       // below the list: what adds one more to it
  virtual std::vector<Entry> Entries() { return {}; }         // in any order: they are shown by name
  virtual std::string_view EmptyKey() const { return {}; }    // says that there are none
  virtual std::string_view NoGroupKey() const { return {}; }  // heads those without a group
  // One that is pressed as a whole. A panel may fill its rows in another way.
  virtual void AddRow(Node& list, const Entry& entry);
  void FitList(Node& list, Box& content) const;

 private:
  void Fill();
  void Place();
  static inline PerRun<Ref<CreatorPanel>> newest_;  // they open one at a time
  Ref<Canvas> canvas_;
  Ref<Box> card_, list_;
  Ref<Node> search_, scroll_, back_;
  Live<std::string> typed_, said_;
  double nextLook_ = 0;
};

}  // namespace Quelt::Creator
