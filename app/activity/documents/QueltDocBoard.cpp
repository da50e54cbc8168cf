/*
 * Draws one page of a document onto a face of a placed thing and lets people turn it. The document
 * and page come from the room's table where it has entries, else from the block or, for a board
 * that isn't shared, from a page kept on this device. A shared turn goes out as a request, is
 * judged in HearTurn, written to the room and comes back through HearRoom. Events mostly just set
 * flags; OnLateFrame then places the face, keeps the prompt and starts a drawing when document,
 * page or language differ from the last one.
 */
#include "app/activity/documents/QueltDocBoard.h"

#include "app/activity/documents/DocReader.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/screens/ScreenFace.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/EditMarks.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/network/hub/HubRights.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/looks/CanvasCopies.h"
#include "app/space/nodes/DrawingFace.h"
#include "base/Numbers.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Net = QueltCreatorNet;

namespace {

constexpr const char *AskTurn = "docs.turn", *AskShow = "docs.show";
constexpr int CanvasOrder = 5;  // among those in the world
constexpr float Reach = 4;      // metres from which one can read it
// Seconds from a failed load until OnLateFrame tries the same page again.
constexpr double TryAgain = 10;
constexpr Color Oak{0.8f, 0.647f, 0.459f}, OnOak{0.2f, 0.12f, 0.06f};

}  // namespace

// ---- what it shows

std::string QueltDocBoard::Doc() const {
  // An entry in the room wins over the block, so a script can put up another document without
  // changing the block.
  const std::string_view other = Id().empty() ? "" : Net::RoomInfo(DocKey + Id());
  return other.empty() ? block().doc.value_or("") : std::string(other);
}

int QueltDocBoard::Page() const {
  if (!IsShared()) {
    const std::string document = Doc();
    // One's own page counts only in the document where it was turned. With page 3 kept for
    // "pdf:12", a board that now shows another document starts at 1, or at the block's page if it
    // is the block's own.
    if (localPage_ > 0 && localOf_ == document) return localPage_;
    return document == block().doc ? FirstPage() : 1;
  }
  // A missing or unreadable entry becomes 0 and so falls back to the block's first page.
  const int page = Numbers::ParseInt(Net::RoomInfo(PageKey + Id())).value_or(0);
  return page > 0 ? page : FirstPage();
}

// ---- turning it

bool QueltDocBoard::MayTurn() const {
  // This looks at whoever uses this device. HearTurn judges the sender of a request by a test of
  // its own.
  return block().turners != DocBoardBlock::TurnEditors || QueltPlayers::Leads() || EditMode::IsOn();
}

// Until it is drawn, nobody knows how many pages there are.
void QueltDocBoard::Turn(int page) {
  if (page <= 0 || pageCount_ == 0 || !MayTurn()) return;
  if (!IsShared()) {
    localPage_ = page;
    localOf_ = Doc();
    return Look();
  }
  // Quick presses overtake the room. At page 3 the first press asks for 4 from {3}, the second for
  // 5 from {3, 4}; when the second is heard the room stands at 4, which is in its list, so it
  // still holds.
  std::vector<int> from{Page()};
  if (!asked_->empty()) from.push_back(asked_->back());
  asked_->push_back(page);
  Net::Request(AskTurn, Wish{.id = Id(), .doc = Doc(), .page = page, .from = from});
}

// A wish made while the line is down arrives late. The others may have turned the page by then, and it must not turn
// back.
bool QueltDocBoard::StandsAs(const Wish& wish) const {
  return !wish.from || (std::ranges::count(*wish.from, Page()) && wish.doc == Doc());
}

// Drops the wishes up to the page the room has reached: {4, 5} becomes {5} when it says 4. If the
// page isn't among them, somebody else turned it and all are dropped.
void QueltDocBoard::Answered(int page) {
  const auto mine = std::ranges::find(*asked_, page);
  asked_->erase(asked_->begin(), mine == asked_->end() ? mine : mine + 1);
}

void QueltDocBoard::HearTurn(RoomPlayer* by, const Wish& wish) {
  const QueltDocBoard* board = Find(wish.id);
  if (!board || wish.page <= 0) return;
  const bool may = QueltPlayers::IsHostOrMaster(by) || QueltPlayers::Leads(by);
  // Boot lets anybody send this request, so the right to turn is checked here, against the board's
  // own block. A sender without it is told so, while a wish that came too late is dropped in
  // silence.
  if (board->block().turners == DocBoardBlock::TurnEditors && !may) return HubRights::Refuse(by, AskTurn);
  if (!board->StandsAs(wish)) return;
  Net::SetRoomInfo(PageKey + wish.id, std::to_string(wish.page));
}

void QueltDocBoard::Use() {
  const std::string document = Doc();
  if (document.empty()) return;
  // With kit set, the document also joins those the player has been given, without a notice.
  // GiveHere ignores it when it is there already, so repeated presses do no harm.
  if (block().kit) QueltDocs::GiveHere(document, false);
  if (block().reader) {
    return DocReader::Open(document, Page(), {this, [this, document](int page) {
                                                // A script may have put up another one since.
                                                if (document == Doc() && MayTurn()) Turn(page);
                                              }});
  }
  // A second press may come before the room has turned the first page.
  const int page = asked_->empty() || Net::Reconnecting ? Page() : asked_->back();
  // After the last page it begins again: on a board of 6 pages, 5 leads to 6 and 6 to 1.
  Turn(page < pageCount_ ? page + 1 : 1);
}

void QueltDocBoard::ShowFromScript(const std::string& document, int page) {
  // The block's own document is sent as an empty name. HearShow then empties the room's entry, and
  // the board follows its block again.
  const bool own = document.empty() || document == block().doc;
  page = std::max(page, 1);
  if (!IsShared()) {
    // The document still travels through the room, but the page is kept here. Page disregards it
    // until Doc returns the document named in localOf_.
    localPage_ = page;
    localOf_ = own ? block().doc.value_or("") : document;
  }
  Net::Request(AskShow, Wish{Id(), own ? "" : document, page});
  Look();
}

void QueltDocBoard::HearShow(RoomPlayer*, const Wish& wish) {
  if (!RuntimeMadeObject::WithId(wish.id)) return;
  // Document and page are written in one call, since a page number means nothing without its
  // document.
  Net::SetRoomInfo({{DocKey + wish.id, wish.doc.empty() ? RoomValue() : RoomValue(wish.doc)},
                    {PageKey + wish.id, std::to_string(std::max(wish.page, 1))}});
}

// ---- its life

void QueltDocBoard::Boot() {
  Net::OnRequest(AskTurn, &QueltDocBoard::HearTurn, &Net::Anybody);
  Net::OnRequest(AskShow, &QueltDocBoard::HearShow,
                 [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"docs_show_page"}); });
  Net::RoomChanged->Listen(Action<const RoomTable&>(&QueltDocBoard::HearRoom));
  // The face is a node of its own in the scene and not a child of the thing, so its canvas has to
  // be named here as one that lies on it.
  CanvasCopies::LyingOn->Listen(CanvasCopies::Tell([](const Node& thing, std::vector<Node*>& canvases) {
    const auto* board = thing.Get<QueltDocBoard>();
    if (board && *board->face_) canvases.push_back(&(*board->face_)->node());
  }));
  // Whoever begins anew reads from the first page.
  Net::InRoomChanged->Listen(Action<bool>([](bool in) {
    if (in) return;
    // The loop runs over a copy of the list, so boards may come or go meanwhile.
    for (QueltDocBoard* board : std::vector(Present())) {
      board->localPage_ = 0;
      board->Look();
    }
  }));
}

void QueltDocBoard::HearRoom(const RoomTable& changes) {
  for (QueltDocBoard* board : std::vector(Present())) {
    // The wishes are settled before the next look, so that a further press counts on from the
    // right page.
    if (changes.Find(std::string_view(PageKey + board->Id()))) board->Answered(board->Page());
    if (changes.Find(std::string_view(PageKey + board->Id())) || changes.Find(std::string_view(DocKey + board->Id())))
      board->Look();
  }
}

void QueltDocBoard::OnCreate() {
  QueltLoc::Changed().Listen(this, &QueltDocBoard::Look);
  DocPages::Dropped->Listen(this, [this](const std::string& document) {
    if (document != Doc()) return;
    // Document, page and language are the same as before, so without clearing the key OnLateFrame
    // would see nothing to draw.
    drawn_.clear();
    Look();
  });
}

void QueltDocBoard::OnBlock() {
  // The first block isn't a change, so a board that has just appeared leaves the room's page as it
  // is.
  const bool other = before_ && (before_->doc != block().doc || before_->page != block().page);
  before_ = block();
  // Another document begins where its maker says, not where people were in the old one.
  if (other) {
    localPage_ = 0;
    if (Net::Decides() && !Net::RoomInfo(PageKey + Id()).empty()) Net::SetRoomInfo(PageKey + Id(), {});
  }
  moved_ = true;
  Look();
  (*Changed)();
}

void QueltDocBoard::OnShown() {
  Look();
  (*Changed)();
}

void QueltDocBoard::OnHidden() {
  // The face doesn't hang under the thing and wouldn't vanish with it; for the same reason
  // OnDestroy removes it by hand.
  if (*face_) (*face_)->node().SetActive(false);
  (*Changed)();
}

void QueltDocBoard::OnDestroy() {
  if (*face_) Destroy((*face_)->node());
}

void QueltDocBoard::OnMoved() { moved_ = true; }

// Sets a flag and no more, so many calls in one frame cost a single look.
void QueltDocBoard::Look() { look_ = true; }

void QueltDocBoard::OnLateFrame() {
  const bool built = content_ != *RuntimeMadeObject::ContentVersion;  // its own model may be another one
  const bool here = Presence::Of(node()) == Presence::Here, other = std::exchange(here_, here) != here;
  // Most frames end here. An again_ of 0 means that no retry is planned, so it must be above 0
  // before the clock is compared.
  if (!look_ && !moved_ && !built && !other && (again_ <= 0 || Clock::RealTime() < again_)) return;
  const std::string document = Doc();
  const bool shown = !document.empty() && here;
  if (shown && !*face_) BuildFace();
  if (*face_) (*face_)->node().SetActive(shown);
  look_ = false;
  // While nothing is shown, content_ stays old, so the bounds are measured anew when the board is
  // next seen.
  if (!shown) return;
  if (built) box_ = ScreenFace::LocalBounds(node());
  content_ = *RuntimeMadeObject::ContentVersion;
  Place();
  KeepPrompt();
  const int page = Page();
  // For example "pdf:12|3|en". The language belongs to it because the same page may read
  // differently in another one.
  std::string key = document + "|" + std::to_string(page) + "|" + std::string(QueltLoc::Language());
  if (key == drawn_ && (again_ <= 0 || Clock::RealTime() < again_)) return;
  // Noted before the drawing is done, or each look until then would start the same load again.
  drawn_ = key;
  Draw(document, page, std::move(key)).Forget();
}

std::optional<Readable::Words> QueltDocBoard::ToRead() const {
  const Box* face = face_->Get();
  return face && face->node().shown() ? std::optional(Words{face->Corners()}) : std::nullopt;
}

// ---- its face

void QueltDocBoard::BuildFace() {
  Node& face = Scenes::Active().Add("QueltDocFace");
  face.Add<EditNoOutline>();
  face.Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.SetOrder(CanvasOrder);
  });
  face_ = Ref(face.Need<Box>());
  Image& back = Factory::Rect(face, "Back").node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  back.SetColor(Oak);
  Factory::Stretch(back.box());
  area_ = Ref(Factory::Rect(face, "Area"));
  Label& number = Factory::Rect(face, "PageNumber").node().Add<Label>([](Label& made) { made.pointerTarget = false; });
  const UI::QueltTheme* theme = UI::QueltThemes::Current();
  if (theme && theme->typography.semiBold) number.SetFont(*theme->typography.semiBold);
  number.SetWrap(false).SetAlign(AlignX::Center, AlignY::Middle).SetColor(OnOak);
  number_ = Ref(number);
  content_ = -1;
  // Measured here as well, since a first showing may come without any change of the content
  // version.
  box_ = ScreenFace::LocalBounds(node());
  moved_ = true;
}

void QueltDocBoard::Place() {
  moved_ = false;
  ScreenBlock side;
  side.face = block().face.value_or(ScreenBlock::Front);
  Box& face = **face_;
  DrawingFace* board = ScreenFace::DrawingFaceOn(node(), side.face);
  // When the block moves to another face, the drawing face used before must let go of its cover.
  if (*hangsOn_ && *hangsOn_ != board) (*hangsOn_)->cover = Ref<Node>();
  hangsOn_ = Ref<DrawingFace>(board);
  if (board) board->cover = Ref(face.node());
  const ScreenFace place = ScreenFace::Of(node(), board ? ScreenFace::LocalBounds(node(), *board) : box_, side);
  face.node().SetLocalPose(place.place, place.turn, One * Unit);
  // From metres to canvas units: at 0.001 m each, a face 1.2 m wide is 1200 units.
  const Vector2 size = place.size / Unit;
  // A board that was merely moved keeps its size and ends here, so its page isn't drawn again.
  if ((size - face.size()).Length() < 0.01f) return;
  face.SetSize(size);
  drawn_.clear();  // its page takes the new shape
  // For 1200 by 800 units the shorter side gives a margin of 40 and a line of 48. The number's
  // strip starts 4.8 above the lower edge and ends at 52.8, within the wider inset of 64.
  const float shorter = std::min(size.x, size.y), margin = 0.05f * shorter, line = 0.06f * shorter;
  (*area_)->Fill(margin, 1.6f * margin, margin, margin);
  (*number_)->SetSize(0.7f * line);
  (*number_)->box().SetAnchors({0, 0}, {1, 0}).SetPivot({0.5f, 0}).SetSizeDelta({0, line});
  (*number_)->box().SetAnchoredPosition({0, 0.1f * line});
}

// Who stands close below a high board sees its foot alone, and doesn't know what there would be to read.
bool QueltDocBoard::IsAbovePicture() const {
  const Camera* camera = DeviceManager::IsHeadset() ? nullptr : QueltViewer::Camera();
  if (!camera) return false;
  const Vector3 middle = camera->ToScreen((*face_)->node().position());
  // The depth must be positive, as a point behind the camera also gets screen coordinates.
  return middle.z > 0 && middle.y > camera->Area().top();
}

void QueltDocBoard::KeepPrompt() {
  if (!*prompt_) {
    QueltInteractable& prompt = (*face_)->node().Add<QueltInteractable>([&](QueltInteractable& made) {
      made.distance = Reach;
      made.target = Ref<Node>(node());
    });
    prompt.available = {this, [this](bool& may) {
                          // Keeps a no that was given before. A board with a reader needs neither
                          // a page count nor the right to turn, since reading is open to whoever
                          // stands there.
                          may = may && !Doc().empty() && !EditMode::IsOn() && !DocReader::IsOpen() &&
                                (block().reader || (pageCount_ > 0 && MayTurn())) && !IsAbovePicture();
                        }};
    prompt.Interacted.Listen(this, &QueltDocBoard::Use);
    prompt_ = Ref(prompt);
  }
  constexpr float Above = 0.12f;  // metres: it doesn't hide what one is to read
  float top = (*face_)->node().position().y;
  // The highest corner counts, so the prompt clears a tilted face too. A corner 0.4 above the
  // face's position puts it at 0.52.
  for (const Vector3& corner : (*face_)->Corners()) top = std::max(top, corner.y);
  (*prompt_)->height = top - (*face_)->node().position().y + Above;
  (*prompt_)->SetPrompt(block().reader ? "docs.board.read" : "docs.board.next", "description");
}

// The page that was there stays until the new one can be seen.
Task<> QueltDocBoard::Draw(std::string document, int page, std::string key) {
  // Each drawing takes a number, by which an older one that finishes late knows it has been
  // overtaken.
  const int drawing = ++drawing_;
  const Ref<QueltDocBoard> self(*this);
  again_ = 0;
  // The count goes to 0 for another document only; between pages of the same one, turning stays
  // possible.
  if (std::exchange(counted_, document) != document) pageCount_ = 0;
  DocPages::View view;
  try {
    view = co_await DocPages::Load(document, QueltLoc::Language());
    if (view) co_await DocPages::Prepare(view, std::clamp(page, 1, view->PageCount()));
  } catch (const std::exception& error) {
    Log::Warning("[Docs] " + document + " could not be shown: " + error.what());
  }
  // Anything may have happened during the waits. The board itself is checked first, because
  // drawing_ can't be read once it is gone.
  if (!self || drawing != drawing_ || !*area_) co_return;
  // The room may name a page past the end: 9 of 6 is drawn as 6.
  if (view) co_return Put(view, std::clamp(page, 1, view->PageCount()));
  pageCount_ = 0;
  CreatorUI::Clear(**area_);
  (*number_)->SetText("");
  again_ = Clock::RealTime() + TryAgain;  // perhaps nobody could be asked
}

void QueltDocBoard::Put(const DocPages::View& view, int page) {
  // From here on the board can be turned, as Turn and the prompt refuse while the count is 0.
  pageCount_ = view->PageCount();
  DocPages::Draw(**area_, view, page, {.fit = true, .afar = true});
  (*number_)->SetText(pageCount_ < 2 ? ""
                                     : QueltLoc::Get("docs.reader.pageShort",
                                                     {static_cast<int64_t>(page), static_cast<int64_t>(pageCount_)}));
  // The next page of a PDF is prepared ahead, so that turning to it takes less waiting.
  if (view->isPdf && page < pageCount_) DocPages::Prepare(view, page + 1).Forget();
}

}  // namespace Quelt::Creator
