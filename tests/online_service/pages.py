"""The pages of the service. Inside the program their scripts reach it by window.external; a browser has none of that."""
import hashlib
import html
from urllib.parse import parse_qs, urlsplit

STYLE = """body { font: 15px sans-serif; margin: 24px; color: #222; background: #fafafa }
input, button { font: inherit; padding: 6px; margin: 4px 0 } a { display: block; margin: 6px 0 } #error { color: #a00 }"""

# The bridge may come later than the page's script, and answers later, too.
BRIDGE = """function tell(name, ...values) {
    const bridge = window.external;
    if (bridge && typeof bridge[name] === 'function') return bridge[name](...values);
}
window.addEventListener('load', () => loaded());"""

SIGN_IN = """<h1>Sign in</h1><form id="form"><input id="user" placeholder="User name" autofocus><br>
<input id="password" type="password" placeholder="Password"><br><label><input id="remember" type="checkbox"> Stay signed in</label><br>
<button id="signin">Sign in</button></form><p id="error"></p><a href="#" id="forgot">I forgot my password</a>"""
SIGN_IN_SCRIPT = """function loaded() { tell('ModalDialogSetWindowSize', 420, 380); }
document.getElementById('forgot').onclick = () => { tell('ForgotPassword'); return false; };
document.getElementById('form').onsubmit = event => {
    event.preventDefault();
    const user = document.getElementById('user').value, password = document.getElementById('password').value;
    tell('LoginUserExt', user, password, document.getElementById('remember').checked);
    fetch('/websignin', {method: 'POST', body: JSON.stringify({user, password})}).then(answer => {
        if (answer.ok) tell('ModalDialogClose');
        else document.getElementById('error').textContent = 'The user name or the password is wrong.';
    });
};"""


def page(title, body, script="function loaded() {}"):
    return f"<!doctype html><html><head><meta charset='utf-8'><title>{html.escape(title)}</title><style>{STYLE}</style></head>" \
           f"<body>{body}<script>{BRIDGE}\n{script}</script></body></html>"


def folder_list(folder):
    links = "".join(f"<li><a href='/folders.php?folderid={f['id']}'>{html.escape(name)}</a></li>" for name, f in folder["folders"].items())
    files = "".join(f"<li>{html.escape(name)}</li>" for name in folder["assets"])
    return f"<ul id='folders'>{links}</ul><ul id='files'>{files}</ul>"


def by_id(folder, number):
    if folder["id"] == number:
        return folder
    return next((found for inner in folder["folders"].values() if (found := by_id(inner, number))), None)


def answer(service, address, user):
    """A page for who is signed in on the web, or nothing."""
    url = urlsplit(address)
    query = {name: values[0] for name, values in parse_qs(url.query, keep_blank_values=True).items()}
    account = service.storage.data["accounts"].get(user)
    name = url.path.rpartition("/")[2]
    if name == "clientpage_signin":
        return page("Sign in", SIGN_IN, SIGN_IN_SCRIPT)
    if name == "resetpassword":
        sent = "<p>Sent</p>" if "sent" in query else ""
        return page("Reset password", f"<h1>Reset your password</h1>{sent}<form method='post'><input name='user' autofocus></form>"
                    "<a href='/en-us/clientpage_signin'>Sign in</a>")
    if name == "signout.php":
        return page("Signed out", "<h1>You are signed out</h1><a href='/en-us/clientpage_signin'>Sign in</a>")
    if name == "clientcheckauth.php":
        digest = hashlib.md5(user.lower().encode()).hexdigest() if account else ""
        return page("Welcome", "<h1>One moment…</h1>", f"function loaded() {{ tell('SetCurrentLoggedInUserMD5', '{digest}'); }}")
    if name == "folders_public.php":
        owner = next((a for a in service.storage.data["accounts"].values() if "p" + a["uid"] == query.get("profileid")), None)
        folder = owner and by_id(owner["root"], int(query.get("folderid", owner["root"]["id"])))
        return page("Public folder", folder_list(folder)) if folder and folder["access"] == 1 else None
    if name == "upload.php":
        return page("Upload", "<h1>Upload</h1><p>The program does this itself.</p>")
    if name == "share_folder.php":
        email = html.escape(query.get("email", ""), quote=True)
        return page("Share", f"<h1>Share this folder</h1><form id='form'><input id='email' size='50' value='{email}'><br>"
                    "<button id='send'>Send</button></form><p id='sent'></p>",
                    "function loaded() { tell('ModalDialogSetWindowSize', 520, 320); }\n"
                    "document.getElementById('form').onsubmit = event => { event.preventDefault(); fetch('/share', {method: 'POST', body: "
                    f"JSON.stringify({{folder: {int(query.get('folderid') or 0)}, email: document.getElementById('email').value}})}})"
                    ".then(() => { document.getElementById('sent').textContent = 'Sent'; tell('ModalDialogClose'); }); };")
    if name == "folders.php" and not account:
        return page("Sign in", SIGN_IN, SIGN_IN_SCRIPT)
    if name == "folders.php":
        folder = by_id(account["root"], int(query.get("folderid") or account["root"]["id"]))
        return folder and page("Folder", folder_list(folder) + "<a href='/upload.php?path=/'>Upload</a>",
                               "function loaded() { tell('SetCurrentFolder', '/'); }")
    if name == "":
        who = f"<p id='user'>{html.escape(user)}</p>" if account else "<p><a href='/en-us/clientpage_signin'>Sign in</a></p>"
        return page("Home", f"<h1>Your pictures</h1>{who}<a href='/folders.php'>Folders</a><a href='/upload.php?path=/'>Upload</a>"
                    "<a id='out' href='/signout.php'>Sign out</a><button id='refresh'>Refresh</button>",
                    "function loaded() {}\ndocument.getElementById('refresh').onclick = () => { tell('FolderAction', 'refresh', 0, 'root');"
                    " tell('RefreshOnlineClientProfile'); };")
    return None
