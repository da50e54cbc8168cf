#pragma once
#include <set>

#include "app/backend/records/Spaces.h"
#include "app/interface/kit/QueltExitTo.h"
#include "app/interface/widgets/QueltLazyList.h"
#include "app/interface/widgets/QueltListSources.h"
#include "base/Only.h"
#include "base/Task.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

class TPScenesLoader;

// The panel with the spaces that a person may enter: its cards come page by page as one scrolls, and searching and
// sorting ask the backend. It also shows the scenes of the space that was opened, and details of what is chosen.
class TPSLoader final : public Component, public Quelt::UI::IQueltListSource {
 public:
  static constexpr int PageSize = 12, MaxAttempts = 3, ServerPage = 24, EverythingLimit = 1000;
  static constexpr float HeadsetSearchPause = 1.2f, SearchPause = 0.35f, RetryWait = 1.5f, ErrorSeconds = 3,
                         PageRest = 10,    // after all attempts at a page have failed
      Patience = 0.25f;                    // before it says that a space is being opened
  static inline Only<TPSLoader> Instance;  // the first one

  // ---- its parts, set by who builds the panel
  Ref<Node> uiElementPrefab;                 // the row of a space
  Ref<Node> tpSpawnContent, sceneTpContent;  // of the two lists
  Ref<Node> tpUI, sceneUI;                   // the views with them
  Ref<Image> videoImage;
  Ref<Node> loadingImage, sceneDetailsMenu;
  Own<Sprite> originalBG;
  Ref<Label> title, sceneOwnerField, sceneDescriptionField, sceneCreationDate, sceneTag, ErrorTxt;
  Ref<Button> EnterBTN, reloadBtn, copyLinkBt, homeBtn;
  Ref<Node> returnBtn, copyLinkText;
  Ref<ScrollView> about;          // with the lines of the details
  Ref<Node> waysIn, singleWayIn;  // together or alone, for a scene; the one button that opens a space
  Ref<Node> passwordPopUp;
  Ref<TextField> passwordField, searchField;
  Ref<Label> passwordError;
  Ref<Group> sceneLoaderUI;  // what can't be used while a password is asked for
  Ref<Quelt::UI::QueltExitTo> back, home;

  Ref<Label> openedName;                          // of the space whose scenes are shown
  std::vector<Ref<Node>> spacesOnly, scenesOnly;  // what belongs to one of the two views

  Event<bool> OnConfirmPassword;
  Event<> OnCancelPassword;
  Event<> OnLoadedElements;  // the first page is there, or none will come

  Event<> Marked;                                 // another row is chosen or opened
  Node* chosen() const { return chosen_.Get(); }  // the row that the details tell about
  void Choose(Node* row);
  Ref<Node> opened;                        // the row whose scenes are shown, or on their way
  Ref<TPScenesLoader> LatestSelectedRoom;  // whose password is asked for, or what was opened last
  int SceneListAsk = 0;                    // scenes that somebody asked for earlier are no longer wanted
  bool loadedOnce = false;
  std::vector<Ref<TPScenesLoader>> alltps;  // the rows that exist, in order

  // ---- the list
  bool HasLoadedElements() const { return fetched_ || (loadedOnce && !fetching_); }
  bool Loading() const { return fetching_; }
  bool CouldNotLoad() const { return failed_; }
  bool Offline() const { return offline_; }  // and that was why
  bool Searching() const;                    // for some text
  int Total() const override;
  void Order(Quelt::UI::ListOrder order) override;
  void GetNMaps(bool refresh);
  void ReloadScenesFromAPI() { GetNMaps(true); }
  static void Outdated();  // somebody here has made, changed or deleted a space
  void SearchNow(const std::string& text);
  void OnUpdateSearchField(const std::string& text);

  // ---- spaces
  void OpenTp(std::string_view id);
  void OpenTp(const SimpleTP& space);
  void SetSelectedTp(std::string_view id);
  TPScenesLoader* Holder(const SimpleTP& space);
  void EnabledAllBtns(bool enabled);

  // ---- details and views
  void ShowView(bool scenes);
  bool InScenes() const { return sceneUI && sceneUI->active(); }
  void LeadKeysTo(Node* row);           // after a change of view: who uses the keys goes on there
  bool Opening(const Node& row) const;  // and that takes a while
  void Opens(Node& row);
  void CloseDetails();
  void showEnterBtn(bool shown);
  void showWaysIn(bool insideSpace);
  void showCopyBtn(bool shown);
  void SetError(std::string_view text);
  void OnClickReturn();
  void ShowSpaceList();
  void OnClickHome();

  // ---- the password of a space
  void showPasswordPopUp(bool shown);
  void onClickConfirmPassword();
  void onClickCancelPassword();
  void PasswordChecked(bool right);
  void PasswordUnchecked(const std::string& problem);  // nobody answered

  void OnCreate() override;
  void OnEnable() override;
  void OnDestroy() override;

 private:
  void WireChrome();
  void Restart(bool keepCards);
  void Fetch(int page);
  Task<> Ask(int generation, int page);
  void OnPage(int page, const TpListPage& reply);
  void Failed(const std::string& error);
  void Sort();
  void Show();
  void ClearRows();
  void BuildMore();
  void Card(const SimpleTP& space);
  void MarkMore();
  void Search();
  Routine SearchSoon();
  Routine ClearError();
  void OpenWhenLoaded();
  void PasswordProblem(std::string_view key);
  const SimpleTP* Known(std::string_view id) const;

  std::vector<SimpleTP> records_;  // in the order of the list
  std::set<std::string, std::less<>> recordIds_;
  size_t built_ = 0;  // how many have rows
  std::string query_;
  Quelt::UI::ListOrder order_ = Quelt::UI::ListOrder::Default;
  bool fetching_ = false, fetched_ = false, morePages_ = false, busy_ = false;
  bool failed_ = false, offline_ = false;  // the last load
  bool keysLead_ = false;
  bool stale_ = false;       // it is read again when it is looked at
  bool everything_ = false;  // all in one request, since only we can sort it
  int attempts_ = 0, loadedPage_ = 0, totalItems_ = -1, unlisted_ = 0;
  int generation_ = 0;  // answers to earlier loads are dropped
  double openingSince_ = 0;
  Ref<Node> chosen_;
  double restsUntil_ = 0;  // real time: no further page is asked for before
  std::string openWhenLoaded_;
  Ref<ScrollView> gallery_;
  Ref<Quelt::UI::QueltLazyList> lazy_;
  Ref<TPScenesLoader> opener_;  // opens spaces that have no row
  Ref<RunningRoutine> clearing_, searching_;
};
