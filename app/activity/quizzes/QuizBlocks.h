#pragma once

namespace Quelt::Creator {

void RegisterQuizBlocks();  // what scripts do with quizzes, and hear of them

}  // namespace Quelt::Creator
