#pragma once

class Backend;

void AddLabs(Backend& backend);  // what stands in the labs of scenes, beyond the session
