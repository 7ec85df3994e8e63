// The program itself.
int main(int argc, char** argv) { return krt_host_start(argc, argv); }
