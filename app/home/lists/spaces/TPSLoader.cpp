/*
 * Runs the panel that lists spaces and shows the scenes of an opened one. SpacePages does the
 * loading; its events lead to OnPage or OnFailed, and rows are made from its records in steps of
 * up to 12. A row opens itself through TPScenesLoader, which calls back here to switch views, fill
 * the details and ask for a password. SceneListAsk is shared with the rows: raising it makes
 * scenes that are still under way unwanted.
 */
#include "app/home/lists/spaces/TPSLoader.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/UserData.h"
#include "app/home/lists/ComingHome.h"
#include "app/home/lists/DetailLines.h"
#include "app/home/lists/spaces/TPScenesLoader.h"
#include "app/interface/cover/QueltHitchRecorder.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/focus/QueltTabKey.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltChatWords.h"
#include "app/interface/kit/QueltSkeleton.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltPanelParts.h"
#include "app/interface/widgets/lists/QueltScroll.h"
#include "base/Log.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;

namespace {

template <class T>
void Shown(const Ref<T>& part, bool shown) {
  if (!part) return;
  static_cast<Node&>(*part).SetActive(shown);
}
void Shown(const Ref<Node>& part, bool shown) {
  if (part) part->SetActive(shown);
}
void Say(const Ref<Label>& label, std::string_view text) {
  if (label) label->SetText(text);
}

}  // namespace

void TPSLoader::OnCreate() {
  if (!Instance.Get()) Instance = this;
  pages_->Came.Listen(this, &TPSLoader::OnPage);
  pages_->GaveUp.Listen(this, &TPSLoader::OnFailed);
  QueltListSources::Register(tpSpawnContent.Get(), this);
  if (searchField) searchField->submitted.Listen(this, &TPSLoader::SearchNow);
  QueltLoc::Changed().Listen(this, &TPSLoader::Translate);
}

// The first spaces and scenes have a name in each language. Behind another panel, nothing is opened.
void TPSLoader::Translate() {
  Outdated();
  if (InScenes() && ActiveAndEnabled()) OpenTp(SimpleTP(openedSpace));
}

void TPSLoader::OnDestroy() { QueltListSources::Unregister(tpSpawnContent.Get(), this); }

// Coming back to the panel starts at the list of spaces, whatever was shown before. The timer that
// would clear an old error is stopped, since the text is emptied right here.
void TPSLoader::OnEnable() {
  if (clearing_) clearing_->Stop();
  DetailLines::Said(ErrorTxt.Get(), "");
  ShowSpaceList();
  WireChrome();
  QueltHitchRecorder::Begin("the spaces list");
  GetNMaps(false);
}

void TPSLoader::WireChrome() {
  if (Button* button = returnBtn ? returnBtn->Get<Button>() : nullptr)
    button->clicked.Listen(this, &TPSLoader::OnClickReturn);
  if (homeBtn) homeBtn->clicked.Listen(this, &TPSLoader::OnClickHome);
  if (reloadBtn) reloadBtn->clicked.Listen(this, &TPSLoader::ReloadScenesFromAPI);
}

// ---- loading

int TPSLoader::Total() const { return InScenes() ? 0 : pages_->Total(); }

// A hidden panel is just marked; the GetNMaps in OnEnable then finds the mark and reloads.
void TPSLoader::Outdated() {
  if (!Instance) return;
  Instance->stale_ = true;
  if (Instance->ActiveAndEnabled()) Instance->GetNMaps(false);
}

void TPSLoader::GetNMaps(bool refresh) {
  // A request under way is left to finish, even if a refresh is wanted, unless the list has become
  // stale. Then Restart begins a new run and the old answer is dropped.
  if (pages_->fetching() && !stale_) return;
  if (std::exchange(stale_, false) || !pages_->fetched() || refresh) {
    loadedOnce = true;
    Restart(false);
  } else if (alltps.empty() && !pages_->all().empty()) {
    Show();
  }
}

void TPSLoader::Restart(bool keepCards) {
  QueltHitchRecorder::Mark(keepCards ? "spaces: search" : "spaces: list asked again");
  // A search keeps the old cards until its first page comes, so the list doesn't flicker. Without
  // cards to keep, placeholders are shown and the total counts from nothing again.
  if (!keepCards || alltps.empty()) {
    pages_->ForgetTotal();
    ClearRows();
    QueltSkeleton::Show(tpSpawnContent.Get(), 8, QueltSkeleton::Shape::Card);
  }
  pages_->Restart();
}

void TPSLoader::OnPage(bool first) {
  QueltSkeleton::Hide(tpSpawnContent.Get());
  if (!first) return lazy_ ? lazy_->Ask() : BuildMore();  // which then waits until the new rows have their places
  // The rows have to exist before OnLoadedElements is raised: OpenWhenLoaded listens to it and
  // looks for the row of its space.
  Show();
  ShowOpenedName();
  OnLoadedElements();
}

void TPSLoader::OnFailed(const std::string& error) {
  QueltSkeleton::Hide(tpSpawnContent.Get());
  // Stays true if an earlier load had brought a page. OnLoadedElements is raised after a failure
  // too, so that whoever waits to open a space goes on.
  loadedOnce = pages_->fetched();
  if (!alltps.empty())
    SetError(error.empty() ? QueltLoc::Get("browse.listFailed") : error);  // else it is said in their place
  EnabledAllBtns(true);
  OnLoadedElements();
}

// ---- order and search

void TPSLoader::Order(ListOrder order) {
  if (std::exchange(order_, order) == order) return;
  // SpacePages remembers the order in any case. If it can't sort what it has, the list is asked
  // for again; if nothing was ever asked for, the order waits for the first request.
  if (pages_->Order(order))
    Show();
  else if (pages_->fetched() || pages_->fetching())
    Restart(false);
}

void TPSLoader::OnUpdateSearchField(const std::string&) {
  if (!ActiveAndEnabled()) return;
  // Each change of the text starts the pause anew, so the search runs once typing rests: after
  // 0.35 seconds, or 1.2 on a headset.
  if (searching_) searching_->Stop();
  searching_ = Run(SearchSoon());
}

Routine TPSLoader::SearchSoon() {
  co_await RealSeconds(DeviceManager::IsHeadset() ? HeadsetSearchPause : SearchPause);
  // Forgotten before the search runs, so that nothing called from there stops the routine it is
  // running in.
  searching_ = nullptr;
  Search();
}

void TPSLoader::SearchNow(const std::string&) {
  if (searching_) searching_->Stop();
  Search();
}

void TPSLoader::Search() {
  std::string wanted = searchField ? Text::Trim(searchField->text()) : "";
  // Spaces are searched by the backend, and only if the trimmed text is new or the last load
  // failed. Before the first load the text is just stored and goes along with that request. Scenes
  // are all here, so their rows are shown or hidden by name.
  if (!InScenes()) {
    const bool again = pages_->failed();  // the cards are still those of the search before
    if (pages_->query() == wanted && !again) return;
    pages_->Search(wanted);
    if (again || pages_->fetched() || pages_->fetching()) Restart(true);
    return;
  }
  for (Node* row : sceneTpContent ? sceneTpContent->children() : std::span<Node* const>{}) {
    if (!QueltPool::Holding(row)) row->SetActive(Quelt::Creator::CreatorUI::Finds(row->name, wanted));
  }
}

// ---- rows

void TPSLoader::Show() {
  ClearRows();
  if (!gallery_ && tpSpawnContent) {
    gallery_ = Ref<ScrollView>(tpSpawnContent->Above<ScrollView>());
    QueltScrollCanvas::Isolate(gallery_.Get());
  }
  BuildMore();
  // The lazy list calls BuildMore when it wants rows. MarkMore runs again after this, because the
  // one inside BuildMore had no lazy list to tell on the first pass.
  lazy_ = Ref<QueltLazyList>(QueltLazyList::Drive(gallery_.Get(), {this, &TPSLoader::BuildMore}));
  MarkMore();
  if (gallery_) gallery_->SetPosition({0, 1});
}

// The rows will stand for other spaces, but the details go on telling about the same one.
void TPSLoader::ClearRows() {
  const SimpleTP* told = ChosenSpace();
  // Copied, since `told` points into a row that is about to be released and filled with another
  // space.
  const SimpleTP kept = told ? *told : SimpleTP();
  const bool asksForPassword = told && LatestSelectedRoom && chosen_ == &LatestSelectedRoom->node();
  alltps.clear();
  built_ = 0;
  QueltPool::ReleaseAll(tpSpawnContent.Get());
  TPScenesLoader* stands = told ? Holder(kept) : nullptr;
  if (!stands) return;
  if (asksForPassword) LatestSelectedRoom = Ref<TPScenesLoader>(stands);
  Choose(&stands->node());
}

void TPSLoader::BuildMore() {
  const std::vector<SimpleTP>& all = pages_->all();
  for (int i = 0; i < PageSize && built_ < all.size(); ++i) Card(all[built_++]);
  // The next page is asked for before the records run out: with 24 here, the first call builds 12
  // and asks for nothing, the second builds the other 12 and asks, since 24 is less than 36.
  if (all.size() < built_ + PageSize) pages_->AskForMore();
  MarkMore();
}

void TPSLoader::MarkMore() {
  if (lazy_) lazy_->hasMore = built_ < pages_->all().size() || pages_->HasMore();
}

void TPSLoader::Card(const SimpleTP& space) {
  Node* row = QueltPool::Take(tpSpawnContent.Get(), uiElementPrefab.Get());
  auto* opens = row ? row->Get<TPScenesLoader>() : nullptr;
  if (!opens) return;
  row->name = space.Titre;
  // The row may come from the pool and have stood for another space, so its name, lock, space and
  // button state are all set anew.
  opens->Bind(this);
  alltps.emplace_back(opens);
  opens->setRoomLocked(!space.Password.empty());
  if (opens->definer) opens->definer->initMyRoom(space);
  // Rows that are made while the buttons are off have to start that way too.
  if (Button* button = row->Get<Button>()) button->SetInteractable(!busy_);
  if (const SimpleTP* told = ChosenSpace(); told && told->Id == space.Id) Choose(row);
}

void TPSLoader::EnabledAllBtns(bool enabled) {
  busy_ = !enabled;
  for (Node* row : tpSpawnContent ? tpSpawnContent->children() : std::span<Node* const>{}) {
    if (Button* button = row->Get<Button>()) button->SetInteractable(enabled);
  }
}

// ---- opening a space that others name

namespace {
// The title stays empty, and TPScenesLoader::Show takes that as the sign of a space that isn't in
// the list.
SimpleTP OnlyId(std::string_view id) {
  SimpleTP space;
  space.Id = id;
  return space;
}
}  // namespace

void TPSLoader::OpenTp(std::string_view id) {
  if (id.empty()) return;
  const SimpleTP* space = pages_->Find(id);
  if (space || pages_->fetched()) return OpenTp(space ? SimpleTP(*space) : OnlyId(id));
  // Nothing was ever loaded, so the opening waits for the first page or its failure. A later call
  // before then replaces the id.
  openWhenLoaded_ = id;
  OnLoadedElements.Listen(this, &TPSLoader::OpenWhenLoaded);
  GetNMaps(false);
}

void TPSLoader::OpenWhenLoaded() {
  // Listens just once; otherwise the next reload would run this again with an empty id.
  OnLoadedElements.Stop(this, &TPSLoader::OpenWhenLoaded);
  std::string id = std::exchange(openWhenLoaded_, "");
  const SimpleTP* space = pages_->Find(id);
  OpenTp(space ? SimpleTP(*space) : OnlyId(id));
}

void TPSLoader::OpenTp(const SimpleTP& space) {
  if (space.Id.empty()) return;
  TPScenesLoader* row = Holder(space);
  if (!row) return;
  LatestSelectedRoom = Ref<TPScenesLoader>(row);
  row->startDirectly();
}

void TPSLoader::SetSelectedTp(std::string_view id) {
  const SimpleTP* space = pages_->Find(id);
  LatestSelectedRoom = Ref<TPScenesLoader>(Holder(space ? *space : OnlyId(id)));
}

// Gives the row that shows the space, or else one hidden row that is made on first need and filled
// anew each time. That one stands for the space of the latest such call, so don't keep it for two
// spaces at once. Null if there is no row to copy from.
TPScenesLoader* TPSLoader::Holder(const SimpleTP& space) {
  for (const auto& row : alltps) {
    if (row && row->definer && row->definer->myTp && row->definer->myTp->Id == space.Id) return row.Get();
  }
  if (!opener_ && uiElementPrefab) {
    Node& made = uiElementPrefab->Copy(&node().AddHiddenChild("OpenerHolder"));
    made.name = "Opener";
    opener_ = Ref<TPScenesLoader>(made.Get<TPScenesLoader>());
  }
  if (!opener_) return nullptr;
  opener_->Bind(this);
  opener_->setRoomLocked(!space.Password.empty());
  if (opener_->definer) opener_->definer->initMyRoom(space);
  return opener_.Get();
}

// ---- details and views

// Each view has its own search: that of the spaces stands there again when one comes back.
void TPSLoader::ShowView(bool scenes) {
  const Ref<Node>& left = scenes ? tpUI : sceneUI;
  // Has to be read before the nodes are switched: it notes whether the keys were in the part that
  // is about to go. LeadKeysTo uses this later to move them.
  Node* selected = EventSystem::Selected();
  keysLead_ = selected && std::ranges::any_of(std::array{left, returnBtn, sceneDetailsMenu},
                                              [&](const auto& part) { return part && selected->IsBelow(*part); });
  Shown(tpUI, !scenes);
  Shown(sceneUI, scenes);
  for (const auto& part : spacesOnly) Shown(part, !scenes);
  for (const auto& part : scenesOnly) Shown(part, scenes);
  if (!searchField) return;
  // A search still waiting belonged to the other view and would run on the wrong text.
  if (searching_) searching_->Stop();
  searchField->SetQuietly(scenes ? "" : pages_->query());
  if (auto* hint = dynamic_cast<Label*>(searchField->placeholder())) {
    LocalizedText::Say(hint, scenes ? "browse.searchScenes" : "browse.search");
  }
}

void TPSLoader::ShowWayBack(bool shown) {
  Shown(returnBtn, shown);
  Shown(reloadBtn, !shown);
}

void TPSLoader::ShowOpenedName() {
  // The record from the list has the current title; a space that isn't listed keeps the one it was
  // opened with.
  const SimpleTP* listed = pages_->Find(openedSpace.Id);
  QueltChatWords::Typed(openedName.Get(), listed ? listed->Titre : openedSpace.Titre);
}

bool TPSLoader::Searching() const {
  return InScenes() ? searchField && !searchField->text().empty() : !pages_->query().empty();
}

void TPSLoader::CloseDetails() {
  showEnterBtn(false);
  showCopyBtn(false);
}

// Hiding also resets the details: no row is chosen, both ways in are gone, the picture is the
// original one and the title is empty. So a caller that hides them and still needs the chosen row
// must read it first.
void TPSLoader::showEnterBtn(bool shown) {
  Shown(EnterBTN, shown);
  Shown(sceneDetailsMenu, shown);
  if (about) about->SetPosition({0, 1});
  if (shown) return;
  Choose(nullptr);
  Shown(waysIn, false);
  Shown(singleWayIn, false);
  if (videoImage) videoImage->SetSprite(originalBG);
  Say(title, "");
}

void TPSLoader::showWaysIn(bool insideSpace) {
  Shown(waysIn, insideSpace);
  Shown(singleWayIn, !insideSpace);
}

void TPSLoader::showCopyBtn(bool shown) {
  Shown(copyLinkBt, shown);
  Shown(copyLinkText, false);
}

void TPSLoader::SetError(std::string_view text) {
  if (ApiConnection::LoginRefused()) text = "";  // that is said, and asked for, elsewhere
  DetailLines::Said(ErrorTxt.Get(), text);
  // A new message gets its full 3 seconds, and isn't wiped by the timer of the last one. On a
  // hidden panel no timer starts, as OnEnable empties the text.
  if (clearing_) clearing_->Stop();
  if (ActiveAndEnabled()) clearing_ = Run(ClearError());
}

Routine TPSLoader::ClearError() {
  co_await Seconds(ErrorSeconds);
  DetailLines::Said(ErrorTxt.Get(), "");
}

void TPSLoader::Opens(Node& row) {
  opened = row;
  openingSince_ = Clock::RealTime();
  Marked();
}

void TPSLoader::Choose(Node* row) {
  chosen_ = Ref<Node>(row);
  Marked();
}

// Points into the row itself, so it holds only until that row is given another space.
const SimpleTP* TPSLoader::ChosenSpace() const {
  const auto* row = chosen_ ? chosen_->Get<TPDefiner>() : nullptr;
  return row && row->myTp ? &*row->myTp : nullptr;
}

void TPSLoader::OpenChosen() {
  if (auto* row = chosen_ ? chosen_->Get<TPScenesLoader>() : nullptr) row->startDirectly();
}

// True once the wait exceeds 0.25 seconds, so scenes that come quickly cause no notice.
bool TPSLoader::Opening(const Node& row) const {
  return opened == &row && !InScenes() && Clock::RealTime() - openingSince_ > Patience;
}

// From the scenes this leads to the list of spaces, from the list out of the panel. Without a
// `back`, the list is simply shown again.
void TPSLoader::OnClickReturn() {
  *ComingHome::to = {};
  if (InScenes() || !back) return ShowSpaceList();
  ++SceneListAsk;
  back->Go();
}

void TPSLoader::ShowSpaceList() {
  // Scenes that are still on their way must not replace the list when they come.
  ++SceneListAsk;
  CloseDetails();
  ShowView(false);
  ShowWayBack(false);
  EnabledAllBtns(true);
  // Comes last: ShowView has noted whether the keys are to move, and the row can take them only
  // when its view is shown. Clearing `opened` also ends what Opening reports.
  LeadKeysTo(std::exchange(opened, nullptr).Get());
}

void TPSLoader::LeadKeysTo(Node* row) {
  // The note is used up even if there is no row to go to, so it can't move the keys at a later
  // time.
  if (std::exchange(keysLead_, false) && row && row->shown()) QueltTabKey::Focus(*row);
}

void TPSLoader::OnClickHome() {
  if (home) home->Go();
}

// ---- the password of a space

void TPSLoader::showPasswordPopUp(bool shown) {
  if (shown && passwordField) passwordField->SetText("");
  if (shown) Say(passwordError, "");
  Shown(passwordPopUp, shown);
  if (sceneLoaderUI) sceneLoaderUI->SetInteractable(!shown);
}

void TPSLoader::onClickConfirmPassword() {
  if (!LatestSelectedRoom) return;
  LatestSelectedRoom->confirmPass(passwordField ? passwordField->text() : "", {this, &TPSLoader::PasswordChecked});
}

// By now the row has already begun to ask for its scenes; a right password just closes the popup
// and the details here.
void TPSLoader::PasswordChecked(bool right) {
  OnConfirmPassword(right);
  if (!right) return PasswordProblem("browse.wrongPassword");
  showPasswordPopUp(false);
  showEnterBtn(false);
}

// No answer says nothing about the password, so the popup stays open for another try and
// OnConfirmPassword isn't raised.
void TPSLoader::PasswordUnchecked(const std::string& problem) {
  Log::Error("[TPSLoader] " + problem);
  if (ApiConnection::LoginRefused()) return;
  PasswordProblem(ApiConnection::LooksOffline(problem) ? "common.offline" : "login.error.service");
}

// The next try replaces the last one.
void TPSLoader::PasswordProblem(std::string_view key) {
  Say(passwordError, QueltLoc::Get(key));
  if (!passwordField) return;
  if (auto* field = passwordField->node().Above<QueltField>()) field->ShowErrorKey(key);
  passwordField->StartTyping();
  passwordField->SelectAll();
}

void TPSLoader::onClickCancelPassword() {
  // The rows were switched off when the password was asked for.
  EnabledAllBtns(true);
  showPasswordPopUp(false);
  OnCancelPassword();
}
