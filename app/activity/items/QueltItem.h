#pragma once
#include "app/activity/items/ItemUnit.h"
#include "app/people/pointing/Absence.h"
#include "app/space/elements/PlacedFeature.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/nodes/ElementText.h"
#include "base/AnyOf.h"

namespace Quelt::Creator {

// The settings of a thing that people can take.
struct ItemBlock {
  static constexpr const char *Shared = "shared", *Personal = "personal";
  static constexpr const char *One = "one", *Stock = "stock", *Endless = "endless";
  static constexpr const char *TakeAlways = "always", *TakeWhenAsked = "asked";
  static constexpr const char *PickupAsItem = "", *PickupPrompt = "prompt", *PickupTouch = "touch",
                              *PickupBoth = "both", *PickupClick = "click", *PickupPromptClick = "promptClick";
  std::string type;           // the id of its ItemDef
  std::string mode = Shared;  // or everybody takes their own
  std::string supply = One;
  int stock = 5;        // at the start
  float back = 60;      // seconds on the floor, then it returns; 0: it stays there
  bool hidden = false;  // at the start
  std::string take = TakeAlways;
  std::string pickup;
  Json overrides = Json::object();  // values of its own, by the keys of its properties
  FIELDS(type, mode, supply, stock, Named("return", back), hidden, take, pickup, overrides)

  bool IsPersonal() const { return mode == Personal; }
  bool IsSingle() const { return supply != Stock && supply != Endless; }
  bool IsOnlyOne() const { return IsSingle() && !IsPersonal(); }  // whoever takes it leaves none for others
};

// A thing in the space that people can take. It is away from its place while somebody has it, when none are left, and
// when it is hidden.
class QueltItem final : public PlacedFeature<QueltItem, ItemBlock> {
 public:
  static constexpr const char* Kind = "item";
  // Names of the room's values, each followed by the item's id. Only the deciding device writes them. A value says who
  // has the item: "7" is a player, "w:5f3a…" lies on the floor, "d:12" lies in a drop spot.
  static constexpr std::string_view TakenKey = "it.", StockKey = "st.", ShownKey = "ih.";
  static constexpr int NoLimit = std::numeric_limits<int>::max();

  static inline PerRun<Event<>> Changed;               // one came or went, its block or its kind is another
  static inline PerRun<AnyOf<const ItemUnit&>> Asked;  // an open task of the player here asks for such a thing

  std::string Name() const;
  bool IsCarried() const override { return true; }
  const std::shared_ptr<const ItemDef>& Def() const { return def_; }  // none while its kind isn't known here
  ItemUnit Unit() const;                                              // as it is taken
  std::optional<Json> Value(std::string_view key) const { return Unit().Value(key); }

  std::string_view Holder() const;
  int StockLeft() const;
  bool TakeableNow() const;
  bool Shown(bool forMe = true) const;  // not hidden by its makers or a script, in any way
  bool Left(bool forMe = true) const;   // there is one to take
  bool ShownForMe() const { return Shown() && Left(); }

  // ---- how it is taken
  bool TakenByTouch() const;
  bool TakenByPrompt() const;
  bool TakenByClick() const;
  std::string_view UseWith() const;

  // For everybody it is asked of the device that decides.
  void SetShown(bool shown, bool onlyForMe);
  void TakePersonal();
  void ReturnPersonal();
  static void ForgetPersonal();

  void Refresh();  // what is seen of it, as the room says now
  static void RefreshAll();
  void PlaceLabel();  // for its makers
  static void HearRoom(const RoomTable& changed);

  void OnBlock() override;
  void OnShown() override;
  void OnHidden() override;
  void OnDestroy() override;

 private:
  bool SetOut(bool forMe) const;  // to be found
  void FindDef();
  static Task<> Learn(std::string type);
  void HearType(const std::string& type);
  void HearBuilt();
  std::shared_ptr<const ItemDef> def_;
  Live<std::unique_ptr<Absence>> away_;
  std::string looksAs_;  // the kind whose look it may be
  Ref<Node> label_;
  Ref<ElementText> words_;
};

}  // namespace Quelt::Creator
