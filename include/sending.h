// Files on their way to a partner's server.
#pragma once
#include "platform.h"

struct pf_sending {
    TEXT server;  // "ftp://host:port", encrypted when it offers that; "ftps://" and "sftp://" demand it
    TEXT user, password;
    TEXT file, remote;  // folders there are those of the login
    bool (*goes_on)();  // asked meanwhile; null = until it has arrived or failed
};

struct pf_letter {  // of plain text
    TEXT server, user, password;
    TEXT from, to, subject, body;
};

#pragma GCC visibility push(default)
extern "C" i32 pf_send_letter(const pf_letter* letter);  // nonzero: the server has taken it
extern "C" i32 pf_send(const pf_sending* file, BUF why, u32 size);  // nonzero: arrived whole; else in words why not
#pragma GCC visibility pop
