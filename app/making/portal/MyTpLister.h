#pragma once
#include <memory>

#include "app/backend/records/Spaces.h"
#include "app/home/lists/QueltTpCard.h"
#include "app/interface/widgets/lists/QueltLazyList.h"
#include "app/making/portal/PortalList.h"
#include "app/making/portal/QueltViewSwitch.h"
#include "app/making/sharing/ShareTarget.h"

class MySceneLister;
class MyTpLister;

// The card of a space among one's own.
class TPElement final : public Quelt::UI::QueltCoverCard {
 public:
  Ref<Button> edit, visibility, erase;  // for the owner alone
  std::shared_ptr<SimpleTP> tpData;
  Ref<MyTpLister> myTpLister;

  void OnEnable() override;
  void OnDisable() override;
  void Fill() override;
  std::optional<Quelt::Share::ShareTarget> Shared() const;
  void ShowBadge();
  void OnClickScenes();
  void OnClickEditTp();
  void OnClickDelete();

 protected:
  std::string_view TipKey() const override { return "mine.space.open.tip"; }
  bool Known() const override { return tpData != nullptr; }
  TPSLoader* Loader() const override { return nullptr; }
};

// The spaces of who is signed in, the newest first. Their cards come as one scrolls.
class MyTpLister final : public PortalList {
 public:
  static constexpr size_t PageSize = 12;
  static constexpr int Placeholders = 6, MostAttempts = 3;
  static constexpr float RetryWait = 1.5f;  // seconds, longer after each attempt
  Ref<TPElement> tpPrefab;
  Ref<Quelt::UI::QueltViewSwitch> view;

  void Activate();
  void ImportTps();
  void TryAgain() override { ImportTps(); }
  void ClearContent();
  static int Number(const SimpleTP& space);
  static bool IsOwn(const SimpleTP& space);  // others let one work in theirs, but not decide about these
  void OnClickListScenes(const SimpleTP& space);
  void OnClickCreateTP();
  void OnClickEditTP(const std::shared_ptr<SimpleTP>& space);
  void OnClickDeleteTP(TPElement& card);

 private:
  void Import();
  Task<> Ask(int load);
  void Show(std::vector<SimpleTP> spaces);
  void BuildMore();
  void Card(const std::shared_ptr<SimpleTP>& space);
  std::vector<std::shared_ptr<SimpleTP>> mine_;
  size_t built_ = 0;
  struct Left {
    std::string first;  // the newest space
    size_t built = 0;
    Vector2 at;
  };
  Left left_;     // where one was before it was asked for again
  int load_ = 0;  // answers to earlier ones are dropped
  Ref<Quelt::UI::QueltLazyList> lazy_;
};
