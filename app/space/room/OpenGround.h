#pragma once
class Node;

// A wide meadow under a bright sky with its sun: where a world begins before anything else stands in it.
// Sets the scene's environment.
void BuildOpenGround(Node& parent);
