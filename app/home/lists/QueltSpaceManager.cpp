/*
 * Keeps a list with one row for each ready-made space in step with loading, language, search and
 * preview. Enabling the screen empties the list and starts a fetch; the answer goes into
 * finalSpacesList, is built into pooled rows, starts the picture loads, and only then reaches
 * those who wait for the spaces. A picture that arrives later is written into the space itself,
 * not into its row. requestGeneration_ ties every answer to the load that asked for it. Searching
 * only sets the found flag of the rows and raises Searched, so showing or hiding them is up to
 * whoever listens.
 */
#include "app/home/lists/QueltSpaceManager.h"

#include "app/backend/client/ApiConnection.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltSkeleton.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/widgets/QueltPanelParts.h"
#include "base/Text.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;

void QueltSpaceManager::OnCreate() {
  // The first one keeps the place. A second one made meanwhile leaves it alone, and OnDestroy
  // clears it only for its holder.
  if (!instance.Get()) instance = this;
}

void QueltSpaceManager::OnDestroy() {
  if (instance.Get() == this) instance = nullptr;
}

void QueltSpaceManager::OnEnable() {
  QueltLoc::Changed().Listen(this, &QueltSpaceManager::Relabel);
  WireChrome();
  ClearList();
  CloseDetails();
  LoadSpaces();
}

void QueltSpaceManager::WireChrome() {
  Node* bar = node().Child("QueltSpace/QueltWorlds/TopBar");
  auto find = [bar](Ref<Button>& button, std::string_view name) {
    // Looks a button up only if whoever built the screen left it unset, so a button given
    // beforehand wins.
    Node* found = !button && bar ? bar->Child(name) : nullptr;
    if (found) button = Ref<Button>(found->Get<Button>());
  };
  find(returnBtn, "Back");
  find(homeBtn, "Home");
  Node *lobby = node().parent() ? node().parent()->Child("MainMenuCanvas") : nullptr, *own = node().Child("QueltSpace");
  // Runs at each enabling, but the way out is added only once, and only when both the lobby and
  // the own panel are there.
  if (!exit && lobby && own) {
    exit = node().Add<QueltExitTo>([&](QueltExitTo& way) {
      way.show = Ref<Node>(lobby);
      way.hide = Ref<Node>(own);
    });
  }
  for (const auto& button : {returnBtn, homeBtn}) {
    if (button) button->clicked.Listen(this, &QueltSpaceManager::OnClickLeave);
  }
}

void QueltSpaceManager::OnClickLeave() {
  if (exit) exit->Go();
}

// Rows that a search or a filter has hidden would otherwise come back beside the new ones.
void QueltSpaceManager::ClearList() {
  QueltPool::ReleaseAll(queltSpaceContent.Get());
  if (!queltSpaceContent) return;
  // Walks a copy, because DestroyNow takes the row out of the children that would otherwise be
  // walked.
  std::vector<Node*> rows(queltSpaceContent->children().begin(), queltSpaceContent->children().end());
  for (Node* row : rows) {
    // Rows resting in the pool are spared, since Build takes them out again.
    if (row->Get<QueltSpaceIdentifier>() && !QueltPool::Holding(row)) DestroyNow(*row);
  }
}

// ---- the spaces

void QueltSpaceManager::LoadSpaces() {
  // The preview belongs to the list that is about to go, so it is dropped before the new one is
  // asked for.
  previewedSpace = nullptr;
  PreviewChanged();
  spacesReady = false;
  // Two loads in a row get numbers 1 and 2. The answer with 1 then finds 2 here and is dropped;
  // without that check both answers would be appended to the same list.
  int request = ++requestGeneration_;
  finalSpacesList.clear();
  QueltSkeleton::Show(queltSpaceContent.Get(), 8, QueltSkeleton::Shape::Card);
  QueltSpaceCatalog::Instance().Fetch(
      true, {this, [this, request](const QueltSpaceCatalog::List& spaces, const std::string& error) {
               if (request != requestGeneration_) return;
               // A failed load is published as well, so those who wait are not left hanging.
               // CouldNotLoad() tells them a failure from a list that is merely empty.
               finalSpacesList.insert(finalSpacesList.end(), spaces.begin(), spaces.end());
               failed_ = !error.empty();
               Publish();
             }});
}

void QueltSpaceManager::Publish() {
  Build();
  for (const auto& space : finalSpacesList) LoadCover(space);
  spacesReady = true;
  // The waiting calls are moved out before the first one runs, so each is told once, and one that
  // starts a new load and waits again lands in a fresh vector, not in the one being walked.
  for (const auto& told : std::exchange(waiting_, {})) told(finalSpacesList);
}

// Tells at once if the list is there, else keeps the call until Publish. While a reload is under
// way, callers wait for the new list.
void QueltSpaceManager::WhenSpacesReady(Action<const QueltSpaceCatalog::List&> told) {
  if (spacesReady)
    told(finalSpacesList);
  else
    waiting_.push_back(std::move(told));
}

void QueltSpaceManager::Build() {
  QueltSkeleton::Hide(queltSpaceContent.Get());
  ClearList();
  for (const auto& space : finalSpacesList) {
    if (auto* row = QueltPool::Take(queltSpaceContent.Get(), PrefabToLoad.Get())) {
      // A row from the pool may still carry the result of an earlier search.
      row->found = true;
      Fill(*row, space);
    }
  }
  Search();  // the words may still stand there
}

void QueltSpaceManager::Fill(QueltSpaceIdentifier& row, const Own<QueltSpaceScene>& space) {
  std::string platforms = getPerfectDeviceText(*space);
  bool playable = isPlayableForMe(space.Get());
  row.myManager = Ref<QueltSpaceManager>(this);
  row.node().name = space->queltSceneName + " " + platforms;  // by which it is searched
  row.queltImage = space->queltImage;
  row.videoImage = videoImage;
  row.myScene = space;
  row.additionalDownloadKeys = space->AdditionalKeys;
  if (row.deviceText) {
    const std::string words = QueltSpaceCatalog::DescribePlatforms(space.Get());
    // A space for other devices gets its platforms wrapped in the "only" phrase. The text for no
    // platform at all stays as it is, since it names nothing to wrap.
    const bool isForOthers = !playable && words != QueltLoc::Get("spaces.noPlatform");
    row.deviceText->SetText(isForOthers ? QueltLoc::Get("spaces.platform.only", {words}) : words);
  }
  if (row.textName) {
    Color color = row.textName->color();
    color.a = playable ? 1 : 0.7f;  // fades, and can still be read
    row.textName->SetText(space->Title()).SetColor(color);
  }
  if (Button* button = row.node().Get<Button>()) {
    button->SetInteractable(playable);
    if (button->target) button->target->SetTint(playable ? Color{1, 1, 1, 1} : Color{0.6f, 0.6f, 0.6f, 1});
  }
}

// Fills the rows again as a whole, because the node name used by the search also holds translated
// platform words. Pooled rows are left out; they get their words when they are next taken.
void QueltSpaceManager::Relabel() {
  if (!queltSpaceContent) return;
  for (auto* row : queltSpaceContent->AllBelow<QueltSpaceIdentifier>()) {
    if (row->myScene && !QueltPool::Holding(&row->node())) Fill(*row, row->myScene);
  }
}

std::string QueltSpaceManager::getPerfectDeviceText(const QueltSpaceScene& space) {
  // All four flags give one phrase. Quest and PC alone give "Quest/PC", and no flag gives the text
  // for no platform.
  if (space.isQuest && space.isRift && space.isPC && space.isMobile) return QueltLoc::Get("spaces.allPlatforms");
  std::vector<std::string> words;
  if (space.isQuest) words.emplace_back("Quest");
  if (space.isRift) words.emplace_back("Rift");
  if (space.isPC) words.emplace_back("PC");
  if (space.isMobile) words.emplace_back("Mobile");
  return words.empty() ? QueltLoc::Get("spaces.noPlatform") : Text::Join(words, "/");
}

// ---- pictures

void QueltSpaceManager::LoadCover(const Own<QueltSpaceScene>& space) {
  ApiConnection* api = ApiConnection::Instance.Get();
  // A space that already has its picture, perhaps from an earlier load, is not asked for again.
  if (space->queltImage || !api) return;
  if (space->imageUrl.empty()) return KeepCover(*space, api->defaultImage);
  // A helper node that only serves to receive the picture. The answer takes the sprite from it and
  // destroys the node, even when the list has been replaced meanwhile, so that no helpers pile up.
  auto& renderer = node().AddChild("QueltSpaceThumbnailLoader").Add<SpriteRenderer>();
  int request = requestGeneration_;
  api->getCachedImage(space->imageUrl,
                      {this,
                       [this, request, space, loader = Ref<SpriteRenderer>(renderer)] {
                         Own<Sprite> picture = loader ? loader->sprite() : nullptr;
                         if (loader) Destroy(loader->node());
                         // An answer that belongs to an earlier list is not kept. A load that
                         // brought no picture leaves the default one, so the space counts as
                         // pictured from then on.
                         if (request == requestGeneration_)
                           KeepCover(*space, picture ? picture : ApiConnection::Instance->defaultImage);
                       }},
                      &renderer);
}

void QueltSpaceManager::KeepCover(QueltSpaceScene& space, const Own<Sprite>& picture) {
  space.queltImage = picture;
  // The preview may have been opened before its picture came, so it is brought up to date here.
  if (previewedSpace == &space && videoImage) videoImage->SetSprite(picture);
}

void QueltSpaceManager::SetPreview(const Own<QueltSpaceScene>& space) {
  previewedSpace = space;
  PreviewChanged();
  if (!videoImage) return;
  ApiConnection* api = ApiConnection::Instance.Get();
  // Without a space, or before its picture is there, the default image stands in. KeepCover
  // replaces it later if this space is still previewed.
  videoImage->SetSprite(space && space->queltImage ? space->queltImage : api ? api->defaultImage : nullptr);
}

// ---- chrome

void QueltSpaceManager::showCopyBtn(bool shown) {
  if (copyLinkBt) copyLinkBt->node().SetActive(shown);
  // Hidden in both cases, so the note about a copied link never outlasts a change of the button.
  if (copyLinkText) copyLinkText->SetActive(false);
}

void QueltSpaceManager::showStartBtn(bool shown) {
  if (StartBTN) StartBTN->node().SetActive(shown);
  if (!shown && title) title->SetText("");
}

void QueltSpaceManager::CloseDetails() {
  previewedSpace = nullptr;
  PreviewChanged();
  showStartBtn(false);
  showCopyBtn(false);
}

// ---- search

void QueltSpaceManager::OnUpdateSearchField(const std::string&) {
  // Every change starts the pause anew: typing at 0 and at 1.5 seconds leads to one search, at 3.5
  // seconds.
  if (searching_) searching_->Stop();
  searching_ = Run(SearchSoon());
}

void QueltSpaceManager::SearchNow(const std::string&) {
  // Stops the delayed search, which would otherwise repeat this one a moment later.
  if (searching_) searching_->Stop();
  Search();
}

Routine QueltSpaceManager::SearchSoon() {
  co_await Seconds(SearchPause);
  Search();
}

void QueltSpaceManager::Search() {
  if (!searchField || !queltSpaceContent) return;
  for (auto* row : queltSpaceContent->AllBelow<QueltSpaceIdentifier>()) {
    // Looks through the translated title together with the node name, which Fill made from the
    // untranslated name and the platforms, so any of these can match.
    const std::string title = row->myScene ? row->myScene->Title() : "";
    row->found = Quelt::Creator::CreatorUI::Finds(title + " " + row->node().name, searchField->text());
  }
  Searched();
}
