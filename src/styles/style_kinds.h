// All classes of styles that files name by their kind, beside the plain ones.
#pragma once

void StyleRegisterKinds();
