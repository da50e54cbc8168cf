/*
 * Runs the panel of spaces: it fetches them page by page, keeps them as records, and builds rows
 * from them a few at a time as the list is scrolled. A new search or order goes through Restart,
 * Fetch and Ask to OnPage or Failed; the generation number tells late replies from current ones.
 * Rows come from a pool and hold no data of their own that has to survive. The other half switches
 * between spaces and scenes, shows details and errors, and asks for the password of a locked
 * space.
 */
#include "app/home/lists/TPSLoader.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/UserData.h"
#include "app/home/lists/DetailLines.h"
#include "app/home/lists/TPScenesLoader.h"
#include "app/interface/cover/QueltHitchRecorder.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/focus/QueltTabKey.h"
#include "app/interface/kit/DeviceManager.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltSkeleton.h"
#include "app/interface/widgets/QueltPanelParts.h"
#include "app/interface/widgets/QueltScroll.h"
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
  // The first list made becomes the Instance. Later ones work as well, but OpenTp from outside and
  // Outdated reach the first.
  if (!Instance.Get()) Instance = this;
  QueltListSources::Register(tpSpawnContent.Get(), this);
  if (searchField) searchField->submitted.Listen(this, &TPSLoader::SearchNow);
}

void TPSLoader::OnDestroy() { QueltListSources::Unregister(tpSpawnContent.Get(), this); }

// Each time the panel is shown it begins with the list of spaces and an empty error line. The
// spaces are fetched only if that has not succeeded yet or they are outdated.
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

int TPSLoader::Total() const {
  if (InScenes()) return 0;
  // Below zero means that no reply has given a total yet, so the records at hand are counted
  // instead.
  return totalItems_ < 0 ? static_cast<int>(records_.size()) : totalItems_;
}

void TPSLoader::Outdated() {
  if (!Instance) return;
  // A hidden list only keeps the mark and asks again when it is next shown; a visible one asks at
  // once. If a request is under way, the mark waits for the next GetNMaps.
  Instance->stale_ = true;
  if (Instance->ActiveAndEnabled()) Instance->GetNMaps(false);
}

void TPSLoader::GetNMaps(bool refresh) {
  if (fetching_) return;
  // The mark is tested first, so it is cleared whichever of the three reasons leads to the
  // request.
  if (std::exchange(stale_, false) || !fetched_ || refresh) {
    loadedOnce = true;
    Restart(false);
  } else if (alltps.empty() && !records_.empty()) {
    Show();
  }
}

// Starts over from page 1 and makes replies still under way worthless by raising the generation.
// For a search the old cards stay until the answer comes; otherwise placeholders take their place.
void TPSLoader::Restart(bool keepCards) {
  attempts_ = 0;
  failed_ = offline_ = false;
  ++generation_;
  records_.clear();
  recordIds_.clear();
  loadedPage_ = 0;
  morePages_ = false;
  // Putting names in order takes the whole list, not one page of it, so any order but the default
  // one asks for everything.
  everything_ = order_ != ListOrder::Default;
  QueltHitchRecorder::Mark(keepCards ? "spaces: search" : "spaces: list asked again");
  if (!keepCards || alltps.empty()) {
    totalItems_ = -1;
    ClearRows();
    QueltSkeleton::Show(tpSpawnContent.Get(), 8, QueltSkeleton::Shape::Card);
  }
  Fetch(1);
}

// Counts the try before it asks, so attempts_ is 1 during the first request and the limit includes
// it.
void TPSLoader::Fetch(int page) {
  fetching_ = true;
  ++attempts_;
  Ask(generation_, page).Forget();
}

Task<> TPSLoader::Ask(int generation, int page) {
  ApiConnection* api = ApiConnection::Instance.Get();
  if (!api || !UserData::Instance.Get()) {
    Failed("");
    co_return;
  }
  TpListQuery query{everything_ ? 1 : page, everything_ ? EverythingLimit : ServerPage, query_};
  auto reply = co_await api->ApiPostFormData<TpListPage>("/tps/list", query, UserData::Instance->token);
  // A reply of an older generation changes nothing, not even fetching_, because that now belongs
  // to the newer request.
  if (Ended() || generation != generation_) co_return;
  if (reply) {
    OnPage(page, *reply);
    co_return;
  }
  Log::Error("[TPSLoader] " + reply.why);
  if (attempts_ >= MaxAttempts) {
    offline_ = ApiConnection::LooksOffline(reply.why);
    Failed(QueltLoc::Get(offline_ ? "common.offline" : "browse.listFailed"));
    co_return;
  }
  // The pause grows with the tries: one RetryWait after the first failure, two after the second. A
  // Restart in the meantime ends this chain through the check below.
  co_await RealSeconds(static_cast<float>(attempts_) * RetryWait);
  if (!Ended() && generation == generation_) Fetch(page);
}

void TPSLoader::OnPage(int page, const TpListPage& reply) {
  // A reply in which the service itself says no is not tried again, unlike one that did not
  // arrive.
  if (!reply.success) return Failed(reply.error);
  // Restart sets loadedPage_ to 0, so this has to be read before the page is stored below.
  bool first = loadedPage_ == 0;
  fetching_ = false;
  fetched_ = true;
  attempts_ = 0;
  QueltSkeleton::Hide(tpSpawnContent.Get());
  if (first) unlisted_ = 0;
  for (const SimpleTP& space : reply.data.value_or(std::vector<SimpleTP>{})) {
    // Spaces without approved scenes are counted, since the service's total includes them. Those
    // with state "0" are dropped without counting, and so are ids already listed, which can happen
    // when the list shifts between two pages. A space without an id is kept.
    if (space.ApprovedScenes == 0) {
      ++unlisted_;
    } else if (space.Etat != "0" && (space.Id.empty() || recordIds_.insert(space.Id).second)) {
      records_.push_back(space);
    }
  }
  loadedPage_ = reply.pagination ? reply.pagination->page : page;
  totalItems_ = static_cast<int>(records_.size());
  morePages_ = !everything_ && reply.pagination && reply.pagination->hasNext;
  if (everything_)
    Sort();
  else if (reply.pagination)
    totalItems_ = std::max(totalItems_, reply.pagination->totalItems - unlisted_);
  if (!first) return lazy_ ? lazy_->Ask() : BuildMore();  // which then waits until the new rows have their places
  Show();
  // Reached for the first page only. OpenWhenLoaded waits for this, and Failed raises it too, so a
  // waiting space is not forgotten.
  OnLoadedElements();
}

void TPSLoader::Failed(const std::string& error) {
  fetching_ = false;
  failed_ = true;
  attempts_ = 0;
  // Until then BuildMore does not ask for the next page, or a list resting at its end would repeat
  // the failed request again and again.
  restsUntil_ = Clock::RealTime() + PageRest;
  QueltSkeleton::Hide(tpSpawnContent.Get());
  // If nothing has ever arrived this becomes false, and GetNMaps will ask again the next time.
  loadedOnce = fetched_;
  if (!alltps.empty())
    SetError(error.empty() ? QueltLoc::Get("browse.listFailed") : error);  // else it is said in their place
  EnabledAllBtns(true);
  OnLoadedElements();
}

// ---- order and search

void TPSLoader::Order(ListOrder order) {
  if (order_ == order) return;
  order_ = order;
  // When all spaces are already here, changing between the two name orders needs no request. Going
  // back to the default one does, as sorting has lost the order in which the service sent them.
  if (everything_ && fetched_ && !fetching_ && order != ListOrder::Default) {
    Sort();
    Show();
  } else if (fetched_ || fetching_) {
    Restart(false);
  }
}

// Equal titles keep the order they had, in both directions: descending compares the other way
// round and does not reverse the list.
void TPSLoader::Sort() {
  if (order_ == ListOrder::Default) return;
  std::stable_sort(records_.begin(), records_.end(), [this](const SimpleTP& a, const SimpleTP& b) {
    int order = Text::Order(a.Titre, b.Titre);
    return order_ == ListOrder::NameAscending ? order < 0 : order > 0;
  });
}

void TPSLoader::OnUpdateSearchField(const std::string&) {
  if (!ActiveAndEnabled()) return;
  // Each change begins the pause anew, so quick typing leads to one search after the last letter.
  if (searching_) searching_->Stop();
  searching_ = Run(SearchSoon());
}

Routine TPSLoader::SearchSoon() {
  co_await RealSeconds(DeviceManager::IsHeadset() ? HeadsetSearchPause : SearchPause);
  // Dropped before the search, so that nobody later stops a routine that is already done.
  searching_ = nullptr;
  Search();
}

void TPSLoader::SearchNow(const std::string&) {
  if (searching_) searching_->Stop();
  Search();
}

void TPSLoader::Search() {
  std::string wanted = searchField ? Text::Trim(searchField->text()) : "";
  if (!InScenes()) {
    // The words are stored in any case, but a request is made only if they are new and the list
    // has been asked for before. Otherwise the first request will carry them.
    if (std::exchange(query_, wanted) != wanted && (fetched_ || fetching_)) Restart(true);
    return;
  }
  for (Node* row : sceneTpContent ? sceneTpContent->children() : std::span<Node* const>{}) {
    // Scenes are filtered on the spot by the names of their rows. Rows that the pool is holding
    // are not in use and must stay hidden.
    if (!QueltPool::Holding(row)) row->SetActive(Text::ContainsIgnoringCase(row->name, wanted));
  }
}

// ---- rows

void TPSLoader::Show() {
  // Starts the rows again from the records: the first batch, then the lazy list that calls
  // BuildMore while scrolling, and at last the position at the top.
  ClearRows();
  if (!gallery_ && tpSpawnContent) {
    gallery_ = Ref<ScrollView>(tpSpawnContent->Above<ScrollView>());
    QueltScrollCanvas::Isolate(gallery_.Get());
  }
  BuildMore();
  lazy_ = Ref<QueltLazyList>(QueltLazyList::Drive(gallery_.Get(), {this, &TPSLoader::BuildMore}));
  MarkMore();
  if (gallery_) gallery_->SetPosition({0, 1});
}

void TPSLoader::ClearRows() {
  // The references go before the rows are given back, so alltps does not point to rows that the
  // pool hands out again.
  alltps.clear();
  built_ = 0;
  QueltPool::ReleaseAll(tpSpawnContent.Get());
}

// Builds up to PageSize rows and asks for the next page early, when less than one more batch is
// waiting. If PageSize were 12, with 12 of 20 records built, 20 is below 24 and the request goes
// out.
void TPSLoader::BuildMore() {
  for (int i = 0; i < PageSize && built_ < records_.size(); ++i) Card(records_[built_++]);
  if (morePages_ && !fetching_ && records_.size() < built_ + PageSize && Clock::RealTime() >= restsUntil_)
    Fetch(loadedPage_ + 1);
  MarkMore();
}

void TPSLoader::MarkMore() {
  if (lazy_) lazy_->hasMore = built_ < records_.size() || morePages_;
}

// A row from the pool may have stood for another space, so its name, lock, data and button are all
// set anew. The name is the title.
void TPSLoader::Card(const SimpleTP& space) {
  Node* row = QueltPool::Take(tpSpawnContent.Get(), uiElementPrefab.Get());
  auto* opens = row ? row->Get<TPScenesLoader>() : nullptr;
  if (!opens) return;
  row->name = space.Titre;
  opens->Bind(this);
  alltps.emplace_back(opens);
  opens->setRoomLocked(!space.Password.empty());
  if (opens->definer) opens->definer->initMyRoom(space);
  if (Button* button = row->Get<Button>()) button->SetInteractable(!busy_);
}

void TPSLoader::EnabledAllBtns(bool enabled) {
  // Kept so that rows built later, while scrolling, are just as usable or blocked as those already
  // there.
  busy_ = !enabled;
  for (Node* row : tpSpawnContent ? tpSpawnContent->children() : std::span<Node* const>{}) {
    if (Button* button = row->Get<Button>()) button->SetInteractable(enabled);
  }
}

// ---- opening a space that others name

const SimpleTP* TPSLoader::Known(std::string_view id) const {
  auto found = std::find_if(records_.begin(), records_.end(), [id](const SimpleTP& space) { return space.Id == id; });
  return found == records_.end() ? nullptr : &*found;
}

namespace {
SimpleTP OnlyId(std::string_view id) {
  SimpleTP space;
  space.Id = id;
  return space;
}
}  // namespace

// Opens at once if the space is known or the list has been loaded; a space that is not in the
// loaded list is opened with nothing but its id. Before the first load the id waits for
// OnLoadedElements, and a second call in that time replaces it.
void TPSLoader::OpenTp(std::string_view id) {
  if (id.empty()) return;
  const SimpleTP* space = Known(id);
  if (space || fetched_) return OpenTp(space ? SimpleTP(*space) : OnlyId(id));
  openWhenLoaded_ = id;
  OnLoadedElements.Listen(this, &TPSLoader::OpenWhenLoaded);
  GetNMaps(false);
}

void TPSLoader::OpenWhenLoaded() {
  // Stops listening before it opens, so that later loads do not open the space again.
  OnLoadedElements.Stop(this, &TPSLoader::OpenWhenLoaded);
  std::string id = std::exchange(openWhenLoaded_, "");
  const SimpleTP* space = Known(id);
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
  const SimpleTP* space = Known(id);
  LatestSelectedRoom = Ref<TPScenesLoader>(Holder(space ? *space : OnlyId(id)));
}

// Finds the row of a space or, if it has none yet, lends it a hidden one. That opener is copied
// from the pattern once and filled anew for each space, so it stands for the last one asked for.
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
  Node* selected = EventSystem::Selected();
  // Has to be found out before the views change, while the selected element is still in the one
  // being left. LeadKeysTo uses it to bring the keys back to a row.
  keysLead_ = selected && ((left && selected->IsBelow(*left)) || (returnBtn && selected->IsBelow(*returnBtn)));
  Shown(tpUI, !scenes);
  Shown(sceneUI, scenes);
  for (const auto& part : spacesOnly) Shown(part, !scenes);
  for (const auto& part : scenesOnly) Shown(part, scenes);
  if (!searchField) return;
  // A search still waiting was typed for the other view. The field is then filled quietly, so that
  // the new text does not start one either.
  if (searching_) searching_->Stop();
  searchField->SetQuietly(scenes ? "" : query_);
  if (auto* hint = dynamic_cast<Label*>(searchField->placeholder())) {
    LocalizedText::Say(hint, scenes ? "browse.searchScenes" : "browse.search");
  }
}

bool TPSLoader::Searching() const { return InScenes() ? searchField && !searchField->text().empty() : !query_.empty(); }

void TPSLoader::CloseDetails() {
  showEnterBtn(false);
  showCopyBtn(false);
}

// Showing only opens the sheet, while hiding also clears the choice, both groups of buttons, the
// picture and the title. Either way the text goes back to its top.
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
  // The link itself is hidden in both cases; only its button follows the argument.
  Shown(copyLinkText, false);
}

void TPSLoader::SetError(std::string_view text) {
  if (ApiConnection::LoginRefused()) text = "";  // that is said, and asked for, elsewhere
  DetailLines::Said(ErrorTxt.Get(), text);
  // The newest error gets its full time, since the timer of the one before would wipe it too
  // early.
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

bool TPSLoader::Opening(const Node& row) const {
  // True only once the opening has taken longer than Patience, so a space that opens quickly shows
  // no sign of waiting.
  return opened == &row && !InScenes() && Clock::RealTime() - openingSince_ > Patience;
}

void TPSLoader::OnClickReturn() {
  if (InScenes() || !back) return ShowSpaceList();
  ++SceneListAsk;
  back->Go();
}

void TPSLoader::ShowSpaceList() {
  ++SceneListAsk;
  CloseDetails();
  ShowView(false);
  Shown(returnBtn, false);
  Shown(reloadBtn, true);
  EnabledAllBtns(true);
  // Comes last, as the row can take the keys only when its view is shown again. The space is no
  // longer the opened one after this.
  LeadKeysTo(std::exchange(opened, nullptr).Get());
}

void TPSLoader::LeadKeysTo(Node* row) {
  // The flag is used up even when there is no row to go to, so it cannot move the keys at some
  // later time.
  if (std::exchange(keysLead_, false) && row && row->shown()) QueltTabKey::Focus(*row);
}

void TPSLoader::OnClickHome() {
  if (home) home->Go();
}

// ---- the password of a space

void TPSLoader::showPasswordPopUp(bool shown) {
  // Emptied when the dialog opens, so neither the last password nor its error meets the next
  // space.
  if (shown && passwordField) passwordField->SetText("");
  if (shown) Say(passwordError, "");
  Shown(passwordPopUp, shown);
  if (sceneLoaderUI) sceneLoaderUI->SetInteractable(!shown);
}

void TPSLoader::onClickConfirmPassword() {
  if (!LatestSelectedRoom) return;
  LatestSelectedRoom->confirmPass(passwordField ? passwordField->text() : "", {this, &TPSLoader::PasswordChecked});
}

void TPSLoader::PasswordChecked(bool right) {
  // Told to the listeners whatever the result, and before the dialog changes. A wrong password
  // leaves it open for another try.
  OnConfirmPassword(right);
  if (!right) return PasswordProblem("browse.wrongPassword");
  showPasswordPopUp(false);
  showEnterBtn(false);
}

// For a check that could not be made at all: it says that the service was not reached or failed,
// not that the password was wrong. After a refused login it adds nothing.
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
  // Typing begins first and then all is selected, so the next letters replace the old password.
  passwordField->StartTyping();
  passwordField->SelectAll();
}

// Makes the rows usable again and closes the dialog before the listeners hear of it.
void TPSLoader::onClickCancelPassword() {
  EnabledAllBtns(true);
  showPasswordPopUp(false);
  OnCancelPassword();
}
