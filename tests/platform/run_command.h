// Other programs, which tests and benchmarks have something from.
#pragma once

#include <cstdio>
#include <string>

// What the command writes, after "(failed) " when it fails.
inline std::string RunCommand(const std::string& command)
{
    std::string output, part(65536, '\0');
    FILE* pipe = popen(command.c_str(), "r");
    while (const size_t done = fread(part.data(), 1, part.size(), pipe))
        output.append(part, 0, done);
    return pclose(pipe) == 0 ? output : "(failed) " + output;
}
