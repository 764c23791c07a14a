/** Lets the developer sign a device in, or cause the router's troubles. */
const AUTHORIZE = '#authorize?';
const SUGGESTED = { name: 'Vera Lind', email: 'vera@example.org' };

const signIn = document.querySelector('#sign-in');
const trouble = document.querySelector('#trouble');
const servers = document.querySelector('#servers');
const notice = document.querySelector('#notice');
const somebodyNew = document.querySelector('#somebody-new');

addEventListener('hashchange', show);
signIn.addEventListener('change', showChoice);
signIn.addEventListener('submit', event => {
  event.preventDefault();
  attempt(signIn, allow);
});
document.querySelector('#refuse').addEventListener('click', () => {
  returnToApplication({ error: 'access_denied' });
});
trouble.addEventListener('submit', event => {
  event.preventDefault();
  attempt(trouble, causeTrouble);
});
servers.addEventListener('submit', event => {
  event.preventDefault();
  attempt(servers, event.submitter.value === 'sleep' ? putToSleep : enrolServer);
});
show();

function asked() {
  return new URLSearchParams(location.hash.slice(AUTHORIZE.length));
}

async function show() {
  const authorizes = location.hash.startsWith(AUTHORIZE);
  if (authorizes) {
    document.querySelector('#device').textContent = asked().get('device') || 'this computer';
    await attempt(signIn, showAccounts);
  }
  signIn.hidden = !authorizes;
  trouble.hidden = authorizes;
  const users = authorizes ? [] : await ask('/stand-in/users');
  servers.elements.account.replaceChildren(...users.map(({ email }) => element('option', email)));
  servers.hidden = users.length === 0;
}

async function showAccounts() {
  const users = await ask('/stand-in/users');
  const choices = users.map(({ name, email }) => {
    const choice = document.querySelector('.choice:has([value=""])').cloneNode(true);
    choice.querySelector('input').value = email;
    choice.querySelector('span').textContent = name;
    choice.querySelector('span').append(element('small', email));
    return choice;
  });
  document.querySelector('#accounts').replaceChildren(...choices);
  signIn.elements.name.value = users.length === 0 ? SUGGESTED.name : '';
  signIn.elements.email.value = users.length === 0 ? SUGGESTED.email : '';
  signIn.querySelector('[name=account]').checked = true;
  // The only choice needs no button.
  document.querySelector('fieldset > .choice').hidden = users.length === 0;
  showChoice();
}

function showChoice() {
  const chosen = new FormData(signIn).get('account');
  somebodyNew.hidden = Boolean(chosen);
  for (const input of somebodyNew.querySelectorAll('input')) input.disabled = Boolean(chosen);
}

async function allow() {
  const fields = Object.fromEntries(new FormData(signIn));
  const { code } = await ask('/stand-in/authorize', {
    email: fields.account || fields.email,
    name: fields.name ?? '',
    device: asked().get('device') ?? '',
    challenge: asked().get('challenge') ?? '',
  });
  returnToApplication({ code });
}

function returnToApplication(answer) {
  const query = new URLSearchParams({ state: asked().get('state') ?? '', ...answer });
  const port = Number(asked().get('port'));
  location.assign(`http://127.0.0.1:${port}/callback?${query}`);
}

async function causeTrouble() {
  const { kind, times } = Object.fromEntries(new FormData(trouble));
  await ask('/stand-in/trouble', { path: '/v1/', times: Number(times), ...JSON.parse(kind) });
  notice.textContent = 'It happens with the next requests of the application.';
}

async function enrolServer() {
  const { name } = await ask('/stand-in/enrol', { email: servers.elements.account.value });
  notice.textContent = `"${name}" belongs to the account now.`;
}

async function putToSleep() {
  await ask('/stand-in/sleep', { email: servers.elements.account.value });
  notice.textContent = 'It sleeps until somebody wakes it in the application.';
}

/** One attempt at a time; what goes wrong is told below the form. */
async function attempt(form, action) {
  const button = form.querySelector('.main');
  button.disabled = true;
  notice.textContent = '';
  notice.className = '';
  try {
    await action();
  } catch (error) {
    notice.className = 'is-failure';
    notice.textContent =
      error instanceof TypeError
        ? 'The stand-in does not answer. Is it still running?'
        : error.message;
  } finally {
    button.disabled = false;
  }
}

async function ask(path, value) {
  const body = value && { method: 'POST', body: JSON.stringify(value) };
  const response = await fetch(path, body);
  const answer = await response.json();
  if (!response.ok) throw new Error(answer.error.message);
  return answer;
}

function element(name, text) {
  const made = document.createElement(name);
  made.textContent = text;
  return made;
}
