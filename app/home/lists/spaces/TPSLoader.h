#pragma once
#include "app/home/lists/spaces/SpacePages.h"
#include "app/interface/kit/QueltExitTo.h"
#include "app/interface/widgets/lists/QueltLazyList.h"
#include "app/interface/widgets/lists/QueltListSources.h"
#include "base/Only.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

class TPScenesLoader;

// The panel with the spaces that a person may enter: its cards come page by page as one scrolls, and searching and
// sorting ask the backend. It also shows the scenes of the space that was opened, and details of what is chosen.
class TPSLoader final : public Component, public Quelt::UI::IQueltListSource {
 public:
  static constexpr int PageSize = 12;
  static constexpr float HeadsetSearchPause = 1.2f, SearchPause = 0.35f, ErrorSeconds = 3,
                         Patience = 0.25f;  // before it says that a space is being opened
  static inline Only<TPSLoader> Instance;   // the first one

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
  void OpenChosen();
  Ref<Node> opened;                        // the row whose scenes are shown, or on their way
  SimpleTP openedSpace;                    // whose scenes are shown; its password was asked for
  Ref<TPScenesLoader> LatestSelectedRoom;  // whose password is asked for, or what was opened last
  int SceneListAsk = 0;                    // scenes that somebody asked for earlier are no longer wanted
  bool loadedOnce = false;
  std::vector<Ref<TPScenesLoader>> alltps;  // the rows that exist, in order

  // ---- the list
  bool HasLoadedElements() const { return pages_->fetched() || (loadedOnce && !pages_->fetching()); }
  bool Loading() const { return pages_->fetching(); }
  bool CouldNotLoad() const { return pages_->failed(); }
  bool Offline() const { return pages_->offline(); }  // and that was why
  bool Searching() const;                             // for some text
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
  void ShowWayBack(bool shown);  // in place of the button that loads the list again
  void ShowOpenedName();         // as the list has it, in today's language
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
  void Translate();
  const SimpleTP* ChosenSpace() const;  // none if the details tell about a scene
  void Restart(bool keepCards);
  void OnPage(bool first);
  void OnFailed(const std::string& error);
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

  Own<SpacePages> pages_ = Make<SpacePages>();
  size_t built_ = 0;  // how many have rows
  Quelt::UI::ListOrder order_ = Quelt::UI::ListOrder::Default;
  bool busy_ = false, keysLead_ = false;
  bool stale_ = false;  // it is read again when it is looked at
  double openingSince_ = 0;
  Ref<Node> chosen_;
  std::string openWhenLoaded_;
  Ref<ScrollView> gallery_;
  Ref<Quelt::UI::QueltLazyList> lazy_;
  Ref<TPScenesLoader> opener_;  // opens spaces that have no row
  Ref<RunningRoutine> clearing_, searching_;
};
