/*
 * Hands out sprites for links by way of Davinci, with failures turned into null.
 */
#include "app/files/pictures/CreatorPictures.h"

#include "app/backend/client/ApiConnection.h"
#include "app/files/pictures/Davinci.h"
#include "engine/scene/AskWhileWanted.h"

namespace Quelt::Creator {

namespace {
std::string Whole(const std::string& link) {
  return ApiConnection::Instance ? ApiConnection::Instance->Link(link) : link;
}
}  // namespace

Task<Own<Sprite>> CreatorPictures::Get(std::string link) {
  if (link.empty()) co_return nullptr;
  try {
    co_return co_await Davinci::Picture(Whole(link));
  } catch (const Cancelled&) {
    // Caught ahead of the general handler, so that a cancelled task isn't taken for a missing
    // picture.
    throw;
  } catch (const std::exception&) {
    co_return nullptr;
  }
}

Task<Own<Sprite>> CreatorPictures::GetFor(std::string link, Ref<Object> place) {
  // The references point to this coroutine's own parameters, which live until the await is over.
  co_return co_await AskWhileWanted([&] { return Get(link); }, [&] { return place && !link.empty(); });
}

void CreatorPictures::Keep(const std::string& link, const std::string& file) { Davinci::Keep(Whole(link), file); }

}  // namespace Quelt::Creator
