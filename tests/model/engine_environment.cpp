// The engine runs for all tests of the drawing model.
#include "engine/engine_start.h"
#include "styles/style_kinds.h"

#include <gtest/gtest.h>

namespace
{

struct Engine : testing::Environment {
    void SetUp() override
    {
        GreEngineInit();
        StyleRegisterKinds();
    }
    void TearDown() override { GreEngineTerm(); }
};

testing::Environment* const engine = testing::AddGlobalTestEnvironment(new Engine);

} // namespace
