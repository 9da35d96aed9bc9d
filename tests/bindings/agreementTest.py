"""Compares Java, the facade and WynCmd. All three must say the same about signed files, and must be able to open files
that the others have protected with a Japanese password.

Arguments: the build folder, and the folder of real files or an empty text. The programs Report (Java) and
facadeReport have three commands. "report FILE..." prints what WynCmd prints about the signatures of these files.
"protect IN OUT" protects a file with the password below, and "open FILE..." opens files with this password.
"""
import os
import re
import subprocess
import sys
import tempfile

PASSWORD = "契約書署名検証合格証"
HIDDEN = "PLX_MBCS_ENCODING", "LANG", "LC_ALL", "LC_CTYPE", "LC_MESSAGES"


class Programs:
    def __init__(self, build, home):
        self.cmd = [os.path.join(build, "bin/WynCmd")]
        classes = ":".join([os.path.join(build, "lib/wynmodule.jar"),
                            os.path.join(build, "tests/bindings/jni/test_java.jar")])
        self.others = {
            "Java": ["java", f"-Djava.library.path={build}/lib", "-cp", classes, "Report"],
            "facade": [os.path.join(build, "tests/bindings/facade/facadeReport")]}
        self.environment = {name: value for name, value in os.environ.items() if name not in HIDDEN}
        self.environment.update(HOME=home, XDG_CONFIG_HOME=home, XDG_DATA_HOME=home)

    def run(self, command, *words, **variables):
        done = subprocess.run([*command, *words], env={**self.environment, **variables}, capture_output=True)
        assert done.returncode == 0, f"{command} {words} {variables}: {done.stdout}{done.stderr}"
        return done.stdout.decode()

    def report(self, path):
        """What WynCmd says about a file, in the order in which the other two programs print it."""
        text = f"== {path}\n"
        for line in self.run(self.cmd, "-verify", "-verlist", "-in", path).splitlines():
            version, field, name = re.match(r'  (\d+)  \((\d+)\)  (".*")  ', line).groups()
            text += f"  {version}  ({field})  {name}\n"
            for option in ["-signature", "-signcert"]:
                text += self.run(self.cmd, "-verify", option, version, "-vrfy-flag", "", "-in", path)
            # This command fails when the signature names nobody.
            names = subprocess.run([*self.cmd, "-verify", "-signcertnames", version, "-in", path], env=self.environment,
                                   capture_output=True).stdout.decode()
            for label in ["Finger Print", "Subject"]:
                found = re.search(f"^{label} = .*\n", names, re.MULTILINE)
                text += found[0] if found else f'{label} = ""\n'
            text += self.run(self.cmd, "-verify", "-profile", field, "-in", path)
        # WynCmd has its own words for a result of 0, which document time stamps have.
        return re.sub(r"\] : Not signed.*", "] : No signature or timestamp.", text)


def compare_exports(build):
    """The library for Java exports the functions that the virtual machine looks for, and nothing else."""
    shown = subprocess.run(["nm", "-D", "--defined-only", f"{build}/lib/libwynmodulev1jni.so"], check=True,
                           capture_output=True, text=True).stdout
    declared = {"JNI_OnLoad"}
    headers = os.path.join(build, "generated/bindings/jni")
    for name in os.listdir(headers):
        with open(os.path.join(headers, name)) as file:
            declared.update(re.findall(r"Java_\w+", file.read()))
    assert declared == {line.split()[-1] for line in shown.splitlines()}, shown


def compare_reports(programs, corpus):
    with open(os.path.join(corpus, "expected.tsv"), encoding="utf-8") as table:
        rows = [line.rstrip("\n").split("\t") for line in table]
    column = rows[0].index("signatures")
    paths = [os.path.join(corpus, row[0]) for row in rows[1:] if row[column] != "-"]
    assert paths
    signed = [path for path in paths if subprocess.run(
        [*programs.cmd, "-verify", "-verlist", "-in", path], capture_output=True).returncode == 0]
    expected = "".join(programs.report(path) for path in signed)
    for name, command in programs.others.items():
        text = programs.run(command, "report", *signed)
        for one, other in zip(expected.splitlines(), text.splitlines()):
            assert one == other, f"{name}: {other}\nWynCmd: {one}"
        assert text == expected, name


def exchange_passwords(programs, folder):
    source = os.path.join(os.path.dirname(__file__), "../../docs/example/sample.pdf")
    for index, variables in enumerate([{}, {"LANG": "C"}, {"LANG": "en_US.UTF-8"}, {"LANG": "ja_JP.UTF-8"}]):
        files = []
        for name, command in programs.others.items():
            files.append(os.path.join(folder, f"{name}{index}.pdf"))
            programs.run(command, "protect", source, files[-1], **variables)
        files.append(os.path.join(folder, f"WynCmd{index}.pdf"))
        programs.run(programs.cmd, "-sign", "-security", "-encrypt-type", "passwd", "-user-passwd", PASSWORD, "-in", source,
                     "-out", files[-1], **variables)
        for command in programs.others.values():
            programs.run(command, "open", *files, **variables)
        for file in files:
            # WynCmd has to say that the file has no signature. It can only know that when it has opened the file.
            done = subprocess.run([*programs.cmd, "-verify", "-verlist", "-passwd", PASSWORD, "-in", file],
                                  env={**programs.environment, **variables}, capture_output=True)
            assert b"Error(-894)" in done.stderr, f"{file}: {done.stderr}"
            programs.run(["qpdf"], "--check", f"--password={PASSWORD}", file)


def main(build, corpus):
    with tempfile.TemporaryDirectory() as folder:
        programs = Programs(build, folder)
        compare_exports(build)
        exchange_passwords(programs, folder)
        if corpus:
            compare_reports(programs, corpus)


main(sys.argv[1], sys.argv[2])
