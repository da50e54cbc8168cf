#pragma once
#include "app/home/lists/spaces/QueltSpaceCatalog.h"
#include "app/home/lists/spaces/QueltSpaceDownloader.h"
#include "app/interface/kit/QueltExitTo.h"
#include "base/Only.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/graphics/Image.h"

class QueltSpaceManager;

// Says which ready-made space a card or row stands for.
class QueltSpaceIdentifier final : public Component {
 public:
  Ref<Label> textName, deviceText;
  Own<Sprite> queltImage;  // as far as it was known when the row was filled
  Ref<Image> videoImage;
  Own<QueltSpaceScene> myScene;
  Ref<QueltSpaceManager> myManager;
  std::vector<std::string> additionalDownloadKeys;
  bool found = true;  // by the search; its list's filter shows it, or not
};

// The screen of the ready-made spaces: each time it is shown, it asks for them anew.
class QueltSpaceManager final : public Component {
 public:
  static constexpr float SearchPause = 2;  // seconds
  static inline Only<QueltSpaceManager> instance;

  // ---- its parts, set by who builds the screen
  Ref<QueltSpaceIdentifier> PrefabToLoad;
  Ref<Node> queltSpaceContent;
  Ref<Image> videoImage;
  Ref<Label> title;
  Ref<Button> StartBTN, copyLinkBt, returnBtn, homeBtn;
  Ref<Node> copyLinkText;
  Ref<Node> confirmDownloadMenu, downloadMenu;
  Ref<Group> queltSpaceUI;
  Ref<QueltSpaceDownloader> downloader;
  Ref<TextField> searchField;
  Ref<Quelt::UI::QueltExitTo> exit;
  Event<> Searched;

  QueltSpaceCatalog::List finalSpacesList;
  bool spacesReady = false;
  Own<QueltSpaceScene> previewedSpace;
  Event<> PreviewChanged;

  void LoadSpaces();
  bool CouldNotLoad() const { return failed_; }
  void WhenSpacesReady(Action<const QueltSpaceCatalog::List&> told);
  void SetPreview(const Own<QueltSpaceScene>& space);
  void showCopyBtn(bool shown);
  void showStartBtn(bool shown);
  void CloseDetails();
  void OnClickLeave();
  void ClearList();
  void OnUpdateSearchField(const std::string& text);
  void SearchNow(const std::string& text);
  static bool isPlayableForMe(const QueltSpaceScene* space) { return QueltSpacePlatform::Supports(space); }
  static std::string getPerfectDeviceText(const QueltSpaceScene& space);

  void OnCreate() override;
  void OnEnable() override;
  void OnDestroy() override;

 private:
  void WireChrome();
  void Publish();
  void Build();
  void Fill(QueltSpaceIdentifier& row, const Own<QueltSpaceScene>& space);
  void Relabel();
  void LoadCover(const Own<QueltSpaceScene>& space);
  void KeepCover(QueltSpaceScene& space, const Own<Sprite>& picture);
  Routine SearchSoon();
  void Search();
  bool failed_ = false;        // the last load
  int requestGeneration_ = 0;  // answers to earlier loads are dropped
  std::vector<Action<const QueltSpaceCatalog::List&>> waiting_;
  Ref<RunningRoutine> searching_;
};
