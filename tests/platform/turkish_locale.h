// The locale of users in Turkey, whose small letter for I is no i, and whose numbers have commas.
#pragma once

#include "platform/temporary_folder.h"

#include <clocale>
#include <cstdlib>

class TurkishLocale
{
public:
    TurkishLocale()
    {
        const std::string command = "localedef -i tr_TR -f UTF-8 '" + folder.Path("tr_TR") + "'";
        setenv("LOCPATH", folder.Path("").c_str(), 1);
        isSet = std::system(command.c_str()) == 0 && std::setlocale(LC_ALL, "tr_TR");
    }
    ~TurkishLocale()
    {
        std::setlocale(LC_ALL, "C");
        unsetenv("LOCPATH");
    }
    TurkishLocale(const TurkishLocale&) = delete;
    TurkishLocale& operator=(const TurkishLocale&) = delete;

    bool isSet;

private:
    const TemporaryFolder folder;
};
